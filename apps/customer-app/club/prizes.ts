/** Prizes: bought with points, or taken before and waiting to be eaten. They go into the cart free of charge. */
import { html, nothing } from 'lit-html'
import type { Prize } from '../../../domain/club.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { prizeLook } from '../../shared/club/prize.ts'
import { untilAnswered } from '../../shared/dining-room/until-answered.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { busyLabel, isBusy, once } from '../../shared/kit/busy.ts'
import { showToast } from '../../shared/toast.ts'
import { refreshTable } from '../data.ts'
import { comesWith } from '../menu/offer.ts'
import { page, productOf } from '../state.ts'
import { celebrate, shake } from './celebrate.ts'
import { club, readClub } from './member.ts'
import { section } from './section.ts'
import { sndBloqueado, sndCanjear } from './sounds.ts'

/**
 * Draws the member's prizes as cards and, on a tap, exchanges one for points or puts one already
 * unlocked into the cart. The list and its cards read club.member at each drawing, and the points
 * there decide whether a tap goes on to take or only says how many are missing. After asking the
 * backend, take reads table and club again before it reports. Without a member or prizes nothing
 * is drawn.
 */
export function prizeList() {
  const prizes = club.member?.premios ?? []
  if (!prizes.length) return nothing
  return section('🍣 Canjea tus Puntos', html`<ul class="grid gap-3">${prizes.map(prizeCard)}</ul>`)
}

function prizeCard(prize: Prize) {
  const { id, nombre, descripcion, puntos_coste, pendiente } = prize
  // A prize with pendiente set needs no points. Otherwise a cost of 500 with 420 points leaves 80
  // missing, while with 600 points the difference of -100 is raised to 0, which counts as
  // affordable below.
  const missing = pendiente ? 0 : Math.max(0, puntos_coste - (club.member?.puntos ?? 0))
  const words = descripcion || (pendiente ? 'Premio desbloqueado' : missing ? 'Premio' : 'Premio canjeable')
  const comes = comesWith(productOf({ producto_id: id }))
  const use = (event: Event) => {
    // Looked up while the event is being handled: currentTarget is null once that is over, and
    // take needs the card after its requests.
    const card = (event.currentTarget as Element).closest('li') as Element
    if (!missing) return take(prize, card)
    shake(card)
    sndBloqueado()
    showToast(`🔒 Te faltan ${missing} pts para este premio`, 'note', 2600)
  }
  // The key 'prize' disables the buttons of all cards while one is being taken; the prize's own id
  // changes the label on that card alone.
  return html`
    <li class="grid gap-3 rounded-box border border-base-300 p-3" aria-label=${nombre}>
      <div class="flex gap-3">${prizeLook(prize, [comes, words].filter(Boolean).join(' · '), missing > 0)}</div>
      <div class="flex items-center justify-between gap-3">
        <span class="text-sm font-semibold">
          ${pendiente ? '¡LISTO!' : `⭐ ${puntos_coste} pts`}
          ${missing ? html`<span class="block font-normal">Faltan ${missing} pts</span>` : nothing}
        </span>
        <button
          class="btn btn-lg text-base ${missing ? '' : 'btn-primary'}"
          ?disabled=${isBusy('prize')}
          @click=${use}
        >${busyLabel(id, pendiente ? 'Añadir' : missing ? '🔒 Bloqueado' : 'Canjear', 'Confirmando...')}</button>
      </div>
    </li>`
}

/** Prizes are taken one at a time: the next one depends on the points that are left. */
const take = ({ id, nombre, pendiente, puntos_coste }: Prize, card: Element) =>
  once('prize', () =>
    once(id, async () => {
      // Built outside the function given to untilAnswered, so that a repeated call sends the same
      // id and not a new one.
      const asked = {
        id: idempotencyKey(),
        device_id: page.deviceId,
        producto_id: id,
        recompensa_id: pendiente,
        puntos: puntos_coste,
      }
      const { error } = await untilAnswered(() => backendClient.functions.invoke('take-club-prize', asked))
      // Done before the error is looked at, so that points and cart are read afresh after a
      // failure too.
      await Promise.all([refreshTable(), readClub()])
      if (error) return showToast(`Error al canjear: ${error.message}`, 'error')
      const { left, top, width, height } = card.getBoundingClientRect()
      sndCanjear()
      celebrate({
        particleCount: 60,
        spread: 60,
        origin: { x: (left + width / 2) / innerWidth, y: (top + height / 2) / innerHeight },
        startVelocity: 24,
        gravity: 1,
        ticks: 130,
        scalar: 0.9,
      })
      showToast(`🎉 ${nombre} añadido gratis a tu pedido`, 'note', 2600)
    }),
  )
