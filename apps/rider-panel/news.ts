/** Tells the rider of new and ready deliveries: by a buzz, a beep, a message on the page and one of the phone. */
import { html } from 'lit-html'
import { formatPrice } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import logo from '../shared/logo.svg'
import { openDialog } from '../shared/modal.ts'
import { playTones } from '../shared/tones.ts'
import { changesOnTheWay, customerOf, type Order, riderOf, shortCode, stageOf } from './order.ts'
import { isUnderWay } from './orders.ts'
import { page } from './state.ts'
import { myName, refusedSteps, unsentSteps } from './steps.ts'

export function tellNews(before: Order | undefined, now: Order | undefined) {
  if (before && riderOf(before) === myName()) {
    // it is picked up after all, or goes to another rider, and then this one sees it no more
    if (!now || riderOf(now) !== myName()) return tellTakenAway(before)
    tellChanged(before, now)
  }
  if (page.askedFor || now?.tipo !== 'Domicilio' || before?.estado === now.estado) return
  if (!before || !isUnderWay(before))
    return isUnderWay(now) && stageOf(now) === 'pending' ? tellNew(now) : undefined
  if (now.estado === 'listo') tellReady(now)
  else if (now.estado === 'cancelada' && riderOf(now) === myName()) tellCancelled(now)
}

let clearing: ReturnType<typeof setTimeout> | undefined

function tellNew(order: Order) {
  const [code, name, address] = [shortCode(order), customerOf(order), order.datos_cliente.direccion || '']
  page.newOrder = { id: order.id, code, name, address }
  clearTimeout(clearing)
  clearing = setTimeout(hideNewOrder, 6000)
  redraw()
  call([200, 100, 200])
  notify(`Nuevo pedido ${code}`, `${name} — ${address || 'Sin dirección'}`, `new-order-${order.id}`)
}

export function hideNewOrder() {
  page.newOrder = null
  redraw()
}

function tellReady(order: Order) {
  const [code, name] = [shortCode(order), customerOf(order)]
  call([200, 100, 200, 100, 200])
  notify(`¡Pedido ${code} listo!`, `Entra a recoger el pedido de ${name}`, `ready-${order.id}`)
  tell('¡Pedido listo!', code, `El pedido de ${name} está listo para recoger.`)
}

/** He would go to the old door, or ask for too little there. */
function tellChanged(before: Order, now: Order) {
  const changes = changesOnTheWay(before, now, formatPrice)
  if (!changes.length || hasStepped(now)) return
  const code = shortCode(now)
  call([200, 100, 200, 100, 200])
  notify(`El pedido ${code} ha cambiado`, changes.join(' '), `changed-${now.id}-${now.version}`)
  tell('El pedido ha cambiado', code, changes.join('\n'))
}

/** He has just done something with it, and hears what became of that. */
const hasStepped = ({ id }: Order) => [...unsentSteps(), ...refusedSteps()].some(step => step.order === id)

function tellTakenAway(order: Order) {
  const stage = stageOf(order)
  if (hasStepped(order) || !['accepted', 'collected'].includes(stage)) return
  const [code, name] = [shortCode(order), customerOf(order)]
  const words = `Ya no entregas tú el pedido de ${name}.${stage === 'collected' ? ' Si lo llevas contigo, llama al restaurante.' : ''}`
  call([200, 100, 200, 100, 200])
  notify(`Pedido ${code} retirado`, words, `taken-${order.id}`)
  tell('Pedido retirado', code, words)
}

/** He may be on his way with it. */
function tellCancelled(order: Order) {
  if (hasStepped(order)) return
  const code = shortCode(order)
  call([200, 100, 200, 100, 200])
  notify(`Pedido ${code} cancelado`, `No lo entregues: ${customerOf(order)}`, `cancelled-${order.id}`)
  tell('Pedido cancelado', code, `El pedido de ${customerOf(order)} se ha cancelado. No lo entregues.`)
}

const tell = (title: string, code: string, text: string) =>
  openDialog(close => ({
    title,
    body: html`<p class="money text-3xl">${code}</p><p class="pb-2 text-xl wrap-break-word whitespace-pre-line">${text}</p>`,
    actions: html`<button class="btn btn-primary h-16 w-full text-xl" @click=${() => close()}>Entendido</button>`,
  }))

function call(buzz: number[]) {
  navigator.vibrate?.(buzz)
  // the browser keeps a page quiet that nobody has touched yet
  playTones([{ notes: [[0, 900]], volume: 1, lasts: 0.018 }]).catch(() => {})
}

/** Phones show messages only through the page's worker, other devices without one as well. */
async function notify(title: string, body: string, tag: string) {
  if (globalThis.Notification?.permission !== 'granted') return
  const worker = await navigator.serviceWorker?.getRegistration()
  try {
    await (worker?.showNotification(title, { body, tag, icon: logo }) ??
      new Notification(title, { body, tag, icon: logo }))
  } catch (refusal) {
    console.warn('El aviso no se ha podido mostrar:', refusal)
  }
}

/** Browsers let a page ask only after a tap. */
export function askToNotify() {
  if (globalThis.Notification?.permission === 'default') Notification.requestPermission()
}
