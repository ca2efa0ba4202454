/** The frame of the sign-in pages: the product's sign, and under it a card. On a short screen the PIN pad needs its room. */
import { html } from 'lit-html'
import logo from '../logo.svg'

export const frame = (content: unknown, below: unknown = '') => html`
  <main class="group relative mx-auto flex min-h-dvh w-full max-w-md flex-col justify-center gap-5 px-4 py-5 has-[.pin-pad]:max-w-lg short:py-2 sideways:has-[.pin-pad]:max-w-2xl">
    <header class="flex items-center justify-center gap-3 [@media(max-height:45rem)]:group-has-[.pin-pad]:hidden">
      <img class="size-11" src=${logo} alt="" />
      <div class="leading-tight">
        <h1 class="text-2xl font-bold">Zantivo</h1>
        <p class="text-sm opacity-75">Sala, cocina y caja a un mismo paso</p>
      </div>
    </header>
    <section class="card bg-base-100 p-6 shadow-sm outline-none short:p-4" tabindex="-1">${content}</section>
    ${below}
  </main>`
