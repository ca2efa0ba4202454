/** The keypad that asks how many people sit at a table. One question at a time. */
import { html, nothing } from 'lit-html'
import { redraw } from '../draw.ts'
import { icon } from '../icon.ts'

/** The number as typed, at most two digits. */
let typed = '1'

/** It stood there before anybody has typed: the first digit takes its place. */
let isProposed = false

function type(text: string, proposed = false) {
  typed = text
  isProposed = proposed
  redraw()
}

export const setPax = (diners: number) => type(String(diners))
export const proposePax = (diners: number) => type(String(diners), true)
export const appendPax = (digit: number) => type(((isProposed ? '' : typed) + digit).slice(0, 2))
export const clearPax = () => type('')
export const backspacePax = () => type(typed.slice(0, -1))

/** 0 while nothing is typed. */
export const typedPax = () => Number(typed)

const key = (face: unknown, press: () => void, words?: string) => html`
  <button class="btn h-[clamp(2.75rem,9dvh,4rem)] bg-base-100 text-2xl" data-every-tap aria-label=${words ?? nothing} @click=${press}>${face}</button>`

/** The question, the number and the keys, for a grid that ends with the button that confirms. */
export const dinersPad = () => html`
  <div class="flex flex-col items-center justify-evenly text-center short:flex-row short:justify-between short:gap-3 short:text-left">
    <div>
      <h2 class="text-xl font-bold">¿Cuántos comensales?</h2>
      <p class="text-sm opacity-70">Seleccione el número de personas</p>
    </div>
    <p class="text-center leading-none" aria-live="polite">
      <span class="money block text-7xl short:text-5xl">${typed || '0'}</span>
      <span class="text-sm opacity-70">Invitados</span>
    </p>
  </div>
  <div class="grid grid-cols-4 gap-3 short:gap-2">
    ${[2, 4, 6, 8].map(
      diners =>
        html`<button class="btn btn-soft btn-primary h-12 text-lg short:h-11" data-every-tap aria-label="${diners} comensales" @click=${() => setPax(diners)}>${diners}</button>`,
    )}
  </div>
  <div class="grid grid-cols-3 gap-3 short:gap-2 sideways:col-start-2 sideways:row-span-3 sideways:row-start-1">
    ${[1, 2, 3, 4, 5, 6, 7, 8, 9].map(digit => key(digit, () => appendPax(digit)))}
    ${key('C', clearPax, 'Borrar todo')} ${key(0, () => appendPax(0))}
    ${key(icon('backspace'), backspacePax, 'Borrar')}
  </div>`
