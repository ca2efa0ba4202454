/** The white field on which the rep signs, with a finger or the mouse. */
import { html } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { redraw } from '../../shared/draw.ts'

const pad = { canvas: null as HTMLCanvasElement | null, isDrawn: false, isDrawing: false }

export const isSigned = () => pad.isDrawn

export const signatureField = () => html`
  <canvas
    id="firma-canvas"
    class="h-50 w-full max-w-150 touch-none rounded-field border-2 border-base-300 bg-white"
    aria-label="Dibuja tu firma aquí"
    role="img"
    ${ref(prepare)}
    @pointerdown=${begin}
    @pointermove=${go}
    @pointerup=${end}
    @pointercancel=${end}
  ></canvas>`

/** Drawn as finely as the screen can show it. */
function prepare(element?: Element) {
  if (!element || element === pad.canvas) return
  Object.assign(pad, { canvas: element, isDrawn: false, isDrawing: false })
  requestAnimationFrame(fillField)
}

function fillField() {
  const { canvas } = pad
  const pen = canvas?.getContext('2d')
  if (!canvas || !pen) return
  const fine = devicePixelRatio || 1
  canvas.width = canvas.clientWidth * fine
  canvas.height = canvas.clientHeight * fine
  pen.scale(fine, fine)
  Object.assign(pen, { lineWidth: 2.5, lineCap: 'round', lineJoin: 'round', strokeStyle: '#000' })
}

/** Where the pen is. The field may have become wider or narrower since it was made: a tablet was turned. */
function penAt(
  { offsetX, offsetY }: PointerEvent,
  { width, height, clientWidth, clientHeight }: HTMLCanvasElement,
) {
  const fine = devicePixelRatio || 1
  return [(offsetX * width) / clientWidth / fine, (offsetY * height) / clientHeight / fine] as const
}

function begin(event: PointerEvent) {
  const canvas = event.currentTarget as HTMLCanvasElement
  // the finger may leave the field on its way
  canvas.setPointerCapture(event.pointerId)
  pad.isDrawing = true
  const pen = canvas.getContext('2d')
  pen?.beginPath()
  pen?.moveTo(...penAt(event, canvas))
}

function go(event: PointerEvent) {
  if (!pad.isDrawing) return
  const canvas = event.currentTarget as HTMLCanvasElement
  const pen = canvas.getContext('2d')
  pen?.lineTo(...penAt(event, canvas))
  pen?.stroke()
  if (pad.isDrawn) return
  pad.isDrawn = true
  redraw()
}

function end() {
  pad.isDrawing = false
}

export function limpiarFirma() {
  pad.isDrawn = false
  // a new size empties it
  fillField()
  redraw()
}

export const drawnSignature = () => pad.canvas?.toDataURL('image/png') ?? ''
