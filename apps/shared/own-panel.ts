/** Staff without business on a page are led to their own one, and read there why. */
import { addressOf, firstPanel, onPhone, type Panel, panels } from './panels.ts'
import { showToast } from './toast.ts'

const key = 'zv_sent_here'

export function leaveForOwnPanel(roles: string[], closed: Panel) {
  const label = panels.find(panel => panel.key === closed)?.label
  sessionStorage.setItem(key, `Tu puesto (${roles.join(', ')}) no entra en «${label}». Esta es tu pantalla.`)
  location.replace(addressOf(firstPanel(roles, onPhone())))
}

export function tellWhySentHere() {
  const why = sessionStorage.getItem(key)
  if (!why) return
  sessionStorage.removeItem(key)
  showToast(why, 'info', 8000)
}
