/**
 * Opens the cash drawer. A receipt printer is told to; any other printer opens it for a page that it prints, also an empty
 * one.
 */
import { pulse } from '../../../domain/tickets/document.ts'
import { print, problemOf } from '../../shared/dining-room/printers.ts'
import { mostrarNotificacion } from '../notice.ts'
import { drawerPrinter, opensForCash } from '../printing/terminal.ts'

export async function abrirCajonMonedero() {
  const address = drawerPrinter()
  if (!address) return printEmptyPage()
  const result = await print(address, [pulse()])
  if (result.outcome !== 'printed')
    mostrarNotificacion(`⚠️ El cajón no se ha abierto. ${problemOf(address, result)}`, 'warning', 8000)
}

/** Cash has been taken. Where the drawer stays closed then, whoever needs it opens it by its button. */
export const openDrawerForCash = () => opensForCash() && openByItself()

/** A phone has no drawer but that of a receipt printer: an empty page would only make it ask for where to print. */
export const openByItself = () => (drawerPrinter() || !isPhone()) && abrirCajonMonedero()

const isPhone = () => Math.min(screen.width, screen.height) < 600

const hidden = '@media print { body > * { display: none !important } }'

function printEmptyPage() {
  if (isTablet()) return printThisPage()
  const frame = Object.assign(document.createElement('iframe'), {
    hidden: true,
    srcdoc: `<style>${hidden}</style>`,
  })
  document.body.append(frame)
  setTimeout(() => {
    frame.contentWindow?.focus()
    frame.contentWindow?.print()
    setTimeout(() => frame.remove(), 1000)
  }, 200)
}

/** These print no frames. */
const isTablet = () =>
  /iPad|iPhone|iPod/.test(navigator.userAgent) ||
  (navigator.platform === 'MacIntel' && navigator.maxTouchPoints > 1)

function printThisPage() {
  if (!document.getElementById('print-drawer-style'))
    document.head.append(
      Object.assign(document.createElement('style'), { id: 'print-drawer-style', textContent: hidden }),
    )
  window.print()
}
