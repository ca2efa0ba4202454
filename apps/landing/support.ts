/** Visitors may ask what they want to know. The chat opens by itself after a while, unless they have used it before. */
import { showSupportBubble, supportPanel } from '../shared/support-chat/bubble.ts'

const patience = 10_000

export function offerSupport() {
  try {
    // a tab in which the staff work speaks for their restaurant
    if (!sessionStorage.getItem('zv_session')) sessionStorage.setItem('zv_session', JSON.stringify(visitor))
  } catch {}
  addEventListener('load', () => {
    showSupportBubble()
    setTimeout(
      () =>
        supportPanel().then(
          ({ openByItself }) => openByItself(),
          () => {},
        ),
      patience,
    )
  })
}

const visitor = { local_id: null, restaurant: 'Visitante Web', plan_suscripcion: 'Web' }
