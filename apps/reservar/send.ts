/** Sends the booking. It can be tried again after any failure: nothing that was typed is lost, and it is stored once. */
import { redraw } from '../shared/draw.ts'
import { loadRestaurant, sendBooking } from './data.ts'
import { page } from './state.ts'
import { goStep } from './steps.ts'

export async function submitReserva() {
  if (page.isSending) return
  page.isSending = true
  page.refusal = ''
  redraw()
  const { error } = await sendBooking()
  page.isSending = false
  page.isStored = !error
  if (error) page.refusal = `Error: ${error.message}`
  if (error?.code === 'slot_gone') await chooseAgain()
  redraw()
  if (page.isStored) scrollTo(0, 0)
}

/** The time has been blocked or closed since the page was opened. */
async function chooseAgain() {
  await loadRestaurant()
  page.selectedTime = null
  goStep(2)
}
