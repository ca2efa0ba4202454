/** Draws a gift card as the picture that its buyer sends on. */
import '@fontsource/playfair-display/latin-400-italic.css'
import '@fontsource/playfair-display/latin-500.css'
import '@fontsource/playfair-display/latin-700-italic.css'
import type { Rows } from '../../../domain/rows.ts'
import { ownTimeZone } from '../../../domain/wall-clock.ts'
import { currency } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'

/**
 * Paints the card on a canvas of fixed size and encodes it as a JPEG. `drawCard` waits for the
 * fonts, then lays ground, frame and words over one another in that order. The helpers share one
 * drawing context whose settings outlast each call, so those that lower `globalAlpha` put it back
 * to 1 before they return. All positions are pixels of this 1200 by 675 area, whatever the screen.
 */
const width = 1200
const height = 675
const middle = width / 2
const gold = '#d4af37'
const grey = '#cbd5e1'
const elegant = '"Playfair Display", Georgia, serif'
const plain = '"Outfit Variable", Outfit, Arial, sans-serif'

type Brush = CanvasRenderingContext2D

/**
 * Rejects when the browser gives no 2d context or `toBlob` yields null, so a caller that gets a
 * value has a real picture.
 */
export async function drawCard(card: Rows['tarjetas_regalo'], phrase: string): Promise<Blob> {
  // A canvas does not repaint when a font arrives later: words drawn too early would keep the
  // fallback font in the picture.
  await loadFonts()
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const brush = canvas.getContext('2d')
  if (!brush) throw new Error('El navegador no puede dibujar la tarjeta')
  drawGround(brush)
  drawFrame(brush)
  drawWords(brush, card, phrase)
  return new Promise((resolve, reject) =>
    canvas.toBlob(
      picture => (picture ? resolve(picture) : reject(new Error('El navegador no puede dibujar la tarjeta'))),
      'image/jpeg',
      0.92,
    ),
  )
}

/** Without them the card is drawn in the device's own fonts. */
async function loadFonts() {
  // These repeat weights and styles that `drawWords` uses; a font changed there has to be changed
  // here too, or it may not be ready in time.
  const fonts = [
    `500 28px ${elegant}`,
    `italic 700 66px ${elegant}`,
    `italic 33px ${elegant}`,
    `900 140px ${plain}`,
  ]
  try {
    await Promise.all(fonts.map(font => document.fonts.load(font)))
  } catch (error) {
    console.warn('[Canvas] Font load failed, using fallback', error)
  }
}

function drawGround(brush: Brush) {
  // Runs from corner to corner; the index divided by 2 puts the three colours at 0, 0.5 and 1.
  const night = brush.createLinearGradient(0, 0, width, height)
  for (const [place, colour] of ['#0f172a', '#1a0a2e', '#071a0d'].entries())
    night.addColorStop(place / 2, colour)
  brush.fillStyle = night
  brush.fillRect(0, 0, width, height)
  brush.fillStyle = gold
  // Gold specks of 1 to 4 pixels, at most 4% opaque. They are random, so two pictures of the same
  // card differ slightly.
  for (let speck = 0; speck < 120; speck++) {
    const size = 1 + Math.random() * 3
    brush.globalAlpha = Math.random() * 0.04
    brush.fillRect(Math.random() * width, Math.random() * height, size, size)
  }
  // Without this the frame would inherit the faint opacity of the last speck.
  brush.globalAlpha = 1
}

function drawFrame(brush: Brush) {
  brush.strokeStyle = gold
  brush.lineWidth = 3
  brush.strokeRect(28, 28, width - 56, height - 56)
  // `right` and `down` point inwards from each corner. At the bottom right the stroke goes from
  // (1140, 647) to (1172, 647) and up to (1172, 615).
  for (const [x, right] of [
    [28, 1],
    [width - 28, -1],
  ])
    for (const [y, down] of [
      [28, 1],
      [height - 28, -1],
    ]) {
      brush.beginPath()
      brush.moveTo(x + 32 * right, y)
      brush.lineTo(x, y)
      brush.lineTo(x, y + 32 * down)
      brush.stroke()
    }
  brush.lineWidth = 1
  brush.globalAlpha = 0.3
  brush.strokeRect(38, 38, width - 76, height - 76)
  line(brush, height - 72, 38, width - 38)
  brush.globalAlpha = 0.4
  // The two halves stop 32 pixels short of the middle and leave a gap from 568 to 632 for the star
  // that `drawWords` sets there.
  line(brush, 134, middle - 160, middle - 32)
  line(brush, 134, middle + 32, middle + 160)
  brush.globalAlpha = 1
}

function line(brush: Brush, y: number, from: number, to: number) {
  brush.beginPath()
  brush.moveTo(from, y)
  brush.lineTo(to, y)
  brush.stroke()
}

function drawWords(brush: Brush, card: Rows['tarjetas_regalo'], phrase: string) {
  const { codigo, importe_inicial, comprador_nombre, destinatario_nombre, fecha_caducidad } = card
  const address = restaurant.business.direccion || restaurant.business.address
  brush.textAlign = 'center'
  // Sets font, colour and glow on each call, so the glow of the title or the amount does not
  // spread to the next line.
  const write = (words: string, y: number, font: string, colour: string, glow = 0) => {
    Object.assign(brush, { font, fillStyle: colour, shadowColor: gold, shadowBlur: glow })
    // a long name becomes narrower, and stays within the frame
    brush.fillText(words, middle, y, width - 120)
  }
  write((restaurant.name || 'Zantivo').toUpperCase(), 112, `500 28px ${elegant}`, gold)
  write('✦', 141, '18px serif', gold)
  write('Tarjeta Regalo', 218, `italic 700 66px ${elegant}`, gold, 12)
  write(`${importe_inicial}${currency().code}`, 378, `900 140px ${plain}`, '#ffffff', 40)
  // Rows have fixed heights: an absent phrase, name, address or date leaves its place blank and
  // moves nothing else.
  if (phrase) write(phrase, 442, `italic 33px ${elegant}`, grey)
  if (comprador_nombre || destinatario_nombre)
    write(
      `De: ${comprador_nombre || '?'}   ·   Para: ${destinatario_nombre || '?'}`,
      492,
      `26px ${plain}`,
      grey,
    )
  if (address) write(`📍 ${address}`, 566, `24px ${plain}`, grey)
  if (fecha_caducidad) write(`Válida hasta: ${dayOf(fecha_caducidad)}`, 596, `italic 16px ${plain}`, grey)
  write(`CODIGO DE CANJE: ${codigo}`, height - 44, 'bold 30px "Courier New", monospace', '#f59e0b')
}

/**
 * The zone decides the day: 22:30 UTC is already the next date in a zone two hours ahead.
 */
const dayOf = (time: string) =>
  new Date(time).toLocaleDateString('es-ES', {
    day: '2-digit',
    month: '2-digit',
    year: 'numeric',
    timeZone: ownTimeZone(),
  })
