/** The road of an owner who has signed in: to the own restaurant, or to a new one. */
import { backendClient } from '../../shared/backend/index.ts'
import { whomToAsk } from '../../shared/closed.ts'
import { addressOf } from '../../shared/panels.ts'
import { handDeviceTo, manager, rememberedRestaurant, rememberRestaurant } from '../../shared/session.ts'
import { readRestaurants } from '../restaurants/mine.ts'
import { signedInEmail, signOut } from './account.ts'
import { enterAs, openPinPad } from './pin-pad.ts'
import { page, show, tellTrouble } from './state.ts'
import {
  forgetWaitingRestaurant,
  restaurantOfAccount,
  type WaitingRestaurant,
  waitingRestaurant,
} from './waiting-restaurant.ts'

export async function enterAsOwner(email: string): Promise<void> {
  const waiting = waitingRestaurant()
  if (waiting && !page.invitation && (await signedInEmail())) return makeRestaurant(waiting)

  // a link that is spoilt or used up opens nothing, and what follows says so
  if (page.handedRight) await backendClient.rpc('aceptar_acceso', { p_acceso: page.handedRight })
  const { data: restaurants, error } = await readRestaurants(email)
  if (error)
    return tellTrouble('No se pudieron leer tus restaurantes', [error.message], () => enterAsOwner(email))
  if (page.invitation && !restaurants.some(({ id }) => id === page.invitation)) return askToConfirm(email)
  if (restaurants.length) {
    const known = ['current_local_id', 'zv_device_local_id'].map(key => localStorage.getItem(key))
    const id = page.invitation ?? [rememberedRestaurant(), ...known].find(Boolean)
    const restaurant = restaurants.find(one => one.id === id) ?? restaurants[0]
    localStorage.setItem('zv_role', restaurant.isOwn ? 'owner' : 'encargado')
    page.restaurant = restaurant
    // managers whom the owner has let in have a password and no PIN
    if (!restaurant.isOwn) return enterAs(manager)
    rememberRestaurant(restaurant.id)
    openPinPad(restaurant)
    page.notice = 'Entra con tu PIN maestro.'
    return
  }
  if (await turnAwaySuspended()) return
  forgetWaitingRestaurant()
  const { data: signIn } = await backendClient.auth.getSession()
  const wanted = restaurantOfAccount(signIn?.user?.metadata)
  if (wanted) return makeRestaurant(wanted)
  show('no-account')
}

/** The right of somebody invited counts once the address is confirmed; until then there seems to be none. */
function askToConfirm(email: string) {
  page.email = email
  const isAgain = page.screen === 'unconfirmed'
  show('unconfirmed', { error: isAgain ? 'Con este correo todavía no puedes entrar.' : '' })
}

/** Makes the account's first restaurant; an account that has one gets that one, so trying again does no harm. */
async function makeRestaurant(waiting: WaitingRestaurant) {
  show('creating')
  const zona_horaria = Intl.DateTimeFormat().resolvedOptions().timeZone
  const { data, error } = await backendClient.functions.invoke('create-free-restaurant', {
    ...waiting,
    zona_horaria,
  })
  if (error) {
    console.error('[ZV] Insert error:', error)
    if (await turnAwaySuspended()) return
    return tellTrouble('No se pudo crear tu restaurante', [
      `Error: ${error.message}`,
      `Código: ${error.code}`,
    ])
  }
  forgetWaitingRestaurant()
  const { pin_maestro, pin_enviado, ...restaurant } = data
  page.restaurant = restaurant
  // it is set up first, also on a phone, where managers otherwise begin with the tables
  sessionStorage.setItem('zv_link', addressOf('admin-panel'))
  if (!pin_maestro && waiting.nombre && waiting.nombre !== restaurant.nombre) {
    page.unusedName = waiting.nombre
    return show('known-account')
  }
  handDeviceTo(restaurant.id)
  if (!pin_maestro) return enterAs(manager)
  page.masterPin = {
    title: `${restaurant.nombre} ya está en marcha`,
    digits: pin_maestro,
    mailed: pin_enviado === true,
  }
  show('master-pin')
}

/** An account whose restaurants were all closed by the operator of the service gets neither in nor a new one. */
async function turnAwaySuspended(): Promise<boolean> {
  const { data: suspended } = await backendClient.rpc('cuenta_suspendida')
  if (!suspended) return false
  await signOut()
  forgetWaitingRestaurant()
  show('login', {
    error: `Tu cuenta ha sido suspendida por el administrador. ${whomToAsk()}`,
  })
  return true
}
