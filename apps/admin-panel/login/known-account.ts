/** Shown to whoever signs up once more: the account has its restaurant, and no other one has been made. */
import { html } from 'lit-html'
import { manager } from '../../shared/session.ts'
import { enterAs } from './pin-pad.ts'
import { page } from './state.ts'

export const knownAccountScreen = () => html`
  <div class="flex flex-col gap-4 text-center">
    <p class="text-5xl" aria-hidden="true">👋</p>
    <h2 class="text-xl font-bold">Ya tenías una cuenta</h2>
    <p class="wrap-anywhere">
      Con este correo ya llevas <b>${page.restaurant?.nombre}</b>, así que no hemos creado <b>${page.unusedName}</b>. Si es otro
      restaurante, añádelo dentro, en «Gestionar Sedes».
    </p>
    <button class="btn btn-primary btn-lg btn-block" @click=${() => enterAs(manager)}>Entrar</button>
  </div>`
