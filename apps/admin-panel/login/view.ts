/** The whole page: the product's sign, and under it a card with the one screen that is shown. */
import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import logo from '../../shared/logo.svg'
import { forgotScreen } from './forgot.ts'
import { loginScreen } from './login.ts'
import { creatingScreen, masterPinScreen } from './new-restaurant.ts'
import { noAccountScreen } from './no-account.ts'
import { pinScreen } from './pin-pad.ts'
import { registerScreen } from './register.ts'
import { restaurantFormScreen } from './restaurant-form.ts'
import { page, type Screen } from './state.ts'
import { troubleScreen } from './trouble.ts'

const screens: Record<Screen, () => unknown> = {
  starting: () => html`<span class="loading loading-spinner loading-lg mx-auto my-16 text-primary"></span>`,
  login: loginScreen,
  forgot: forgotScreen,
  pin: pinScreen,
  'no-account': noAccountScreen,
  'restaurant-form': restaurantFormScreen,
  register: registerScreen,
  creating: creatingScreen,
  'master-pin': masterPinScreen,
  trouble: troubleScreen,
}

export const view = () => html`
  ${page.screen === 'pin' && page.restaurant?.logo_url ? backdrop(page.restaurant.logo_url) : nothing}
  <main class="relative mx-auto flex min-h-dvh w-full max-w-md flex-col justify-center gap-5 px-4 py-5">
    <header class="flex items-center justify-center gap-3">
      <img class="size-11" src=${logo} alt="" />
      <div class="leading-tight">
        <h1 class="text-2xl font-bold">Zantivo</h1>
        <p class="text-sm opacity-75">Sala, cocina y caja a un mismo paso</p>
      </div>
    </header>
    <section class="card bg-base-100 p-6 shadow-sm">${keyed(page.screen, screens[page.screen]())}</section>
  </main>`

const backdrop = (picture: string) =>
  html`<img class="pointer-events-none fixed inset-0 size-full object-cover opacity-5 blur-sm" src=${picture} alt="" />`
