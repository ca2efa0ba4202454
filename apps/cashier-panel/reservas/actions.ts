/** Steps of a booking at the till: optimistic updates, each shown at once and taken back if it is refused. */
import { confirmDelete } from '../../shared/kit/index.ts'
import { siteAddress } from '../../shared/site-address.ts'
import { showToast } from '../../shared/toast.ts'
import { writeOnWhatsApp } from '../../shared/whatsapp.ts'
import { type Booking, shownDay, takeBooking } from './data.ts'
import { mailConfirmation } from './mail.ts'
import { page } from './state.ts'

/** Nobody undoes unseen what a colleague or the guest has done meanwhile. Answers whether the state is the new one. */
async function turn(id: string, estado: string, seen = shownDay().get(id)?.estado) {
  const day = shownDay()
  const { done, error } = await day.change(id, now => (now.estado === seen ? { estado } : null), {
    // the guest's mail waits for the answer
    patient: estado === 'confirmada',
    isStored: now => now.estado === estado,
  })
  const now = day.get(id)
  if (error) showToast(`Error: ${error.message}`, 'error')
  else if (!done && now?.estado !== estado) showToast('La reserva ha cambiado mientras tanto', 'warning')
  if (now) takeBooking(now)
  return done
}

/** The question names the booking, which the menu has covered. */
const asking = (question: string, sign: string, yes: string, estado: string) => async (id: string) => {
  const booking = shownDay().get(id)
  const whose = booking ? `\n${booking.hora.slice(0, 5)} · ${booking.nombre_cliente || 'Sin nombre'}` : ''
  if (await confirmDelete(question + whose, sign, yes)) await turn(id, estado, booking?.estado)
}

export async function confirmarReserva(id: string) {
  if (await turn(id, 'confirmada')) await mailConfirmation(id, 'ConfirmarReserva')
}
export const sentarReserva = (id: string) => turn(id, 'sentada')
export const volverPendienteReserva = asking(
  '¿Devolver reserva al estado Pendiente?',
  '↩️',
  'Devolver',
  'pendiente',
)
export const noShowReserva = asking('¿Marcar como No Show?', '🚫', 'Marcar', 'no_show')
export const cancelarReserva = asking('¿Cancelar y eliminar esta reserva?', '🗑️', 'Sí, cancelar', 'cancelada')

// ---------------------------------------------------------------- the waiting list

export const checkInWaitlist = (id: string) => turn(id, 'confirmada')
export const cancelWaitlist = asking('¿Eliminar de la lista de espera?', '🗑️', 'Eliminar', 'cancelada')

// ---------------------------------------------------------------- words for the guest

export const notifyWhatsApp = (phone: string, name: string) =>
  writeOnWhatsApp(
    phone,
    `¡Hola ${name}! Ya tenemos una mesa lista para vosotros en ${page.name}. ¿Podrías acercarte a la entrada?`,
  )

export const canRemind = (booking: Booking) => Boolean(booking.telefono_cliente && booking.confirmation_token)

export function sendWhatsAppReminder(id: string) {
  const booking = shownDay().get(id)
  if (!booking?.telefono_cliente) return
  const { nombre_cliente, telefono_cliente, fecha, hora, pax, confirmation_token } = booking
  writeOnWhatsApp(
    telefono_cliente,
    `¡Hola ${nombre_cliente}! 🍽️

Te recordamos tu reserva en *${page.name}*:
📅 Fecha: ${fecha}
🕐 Hora: ${hora.slice(0, 5)}
👥 Personas: ${pax}

¡Te esperamos! Si necesitas cancelar tu reserva, puedes hacerlo desde aquí:
${siteAddress()}/confirmar-reserva?token=${confirmation_token}`,
  )
}
