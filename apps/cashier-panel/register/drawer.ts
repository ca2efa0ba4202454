/** Opens the cash drawer: it is wired to the printer, which opens it for any page that it prints, also an empty one. */

const hidden = '@media print { body > * { display: none !important } }'

export function abrirCajonMonedero() {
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
