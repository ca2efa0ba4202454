/** Asks before something is deleted or left: `if (await confirmDelete('¿Eliminar la mesa?')) …` */
import { html, render, type TemplateResult } from 'lit-html'
import { publish } from './handlers.ts'

/**
 * Made at the first question and used again for all later ones, so its handlers are attached once.
 */
let dialog: HTMLDialogElement | undefined
/**
 * Resolves the promise of the question that is open now. Before the first question it does
 * nothing, so it can be called at any time.
 */
let answer = (_agreed: boolean) => {}

export function confirmDelete(
  msg: string | TemplateResult = '¿Eliminar? Esta acción no se puede deshacer.',
  icon = '🗑️',
  okLabel = 'Eliminar',
  look = 'btn-error',
): Promise<boolean> {
  // A question that is still open counts as refused. Its caller would otherwise wait for ever,
  // since the line at the end replaces its resolver.
  answer(false)
  dialog ??= Object.assign(document.createElement('dialog'), {
    id: 'zv-confirm-overlay',
    className: 'modal',
    oncancel: () => settle(false),
    onclose: () => answer(false),
    // Clicks inside the box have the box or one of its children as target. The dialog itself is
    // the target beside it, and that counts as a no.
    onclick: (event: Event) => event.target === dialog && settle(false),
  })
  // behind all dialogs in the page, as it lies over them
  if (!dialog.open) document.body.append(dialog)
  dialog.setAttribute('aria-labelledby', 'zv-confirm-msg')
  render(
    html`<div id="zv-confirm-box" class="modal-box w-[min(90vw,22.5rem)] space-y-5 p-6 text-center">
      <p id="zv-confirm-icon" class="text-5xl" aria-hidden="true">${icon}</p>
      <p id="zv-confirm-msg" class="font-medium wrap-break-word whitespace-pre-line">${msg}</p>
      <div id="zv-confirm-btns" class="grid grid-cols-2 gap-3">
        <button id="zv-confirm-cancel" class="btn btn-lg text-base" @click=${() => settle(false)}>Cancelar</button>
        <button id="zv-confirm-ok" class="btn ${look} btn-lg h-auto min-h-(--size) py-1 text-base leading-tight" @click=${() => settle(true)}>
          ${okLabel}
        </button>
      </div>
    </div>`,
    dialog,
  )
  // `showModal` is for a closed dialog. One that is still open just shows the new words.
  if (!dialog.open) dialog.showModal()
  return new Promise(resolve => {
    answer = resolve
  })
}

/** The same before something that takes nothing away. */
export const agreesTo = (msg: string, icon: string, okLabel: string) =>
  confirmDelete(msg, icon, okLabel, 'btn-primary')

function settle(agreed: boolean) {
  // The answer goes out before the dialog closes: closing leads to `answer(false)`, and a promise
  // keeps the first answer it gets.
  answer(agreed)
  dialog?.close()
}

publish({ confirmDelete })
