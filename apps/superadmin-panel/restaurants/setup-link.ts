/** A link with which a restaurant pays for being set up, to be sent to its owner. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { copyField } from '../../shared/copy-field.ts'
import { redraw } from '../../shared/draw.ts'
import { busyLabel, once, openDialog } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'

/** The restaurant whose link is on the clipboard since a moment ago. */
let copied = ''

const work = (id: string) => `setup ${id}`

export const setupLabel = (id: string) =>
  copied === id ? '✅ Copiado' : busyLabel(work(id), '💰 Setup', '...')

export const generateSetupLink = (id: string, name: string, email: string) =>
  once(work(id), async () => {
    const { data, error } = await backendClient.functions.invoke('create-setup-payment', {
      localId: id,
      email: email ?? '',
      restaurantName: name,
    })
    if (error) return showToast(`Error al generar enlace: ${error.message}`, 'error', 8000)
    try {
      await navigator.clipboard.writeText(data.url)
    } catch {
      openDialog(close => ({
        title: name,
        close,
        body: html`<div class="pb-5">${copyField('Enlace de pago (Cópialo):', data.url)}</div>`,
      }))
      return
    }
    copied = id
    setTimeout(() => {
      if (copied === id) copied = ''
      redraw()
    }, 3000)
  })
