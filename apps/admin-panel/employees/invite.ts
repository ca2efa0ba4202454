/** The link with which an employee ties the own phone to the restaurant, to sign in there with the PIN. */
import { html } from 'lit-html'
import { copyField } from '../../shared/copy-field.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { siteAddress } from '../../shared/site-address.ts'
import { showToast } from '../../shared/toast.ts'
import { writeOnWhatsApp } from '../../shared/whatsapp.ts'
import { page } from '../state.ts'

export async function shareEmpInvite(name: string, phone: string) {
  const link = `${siteAddress()}/admin-panel/login.html?local=${page.adminLocalId}`
  const message = [
    `Hola ${name}! 👋`,
    '',
    'Aquí tienes tu enlace de acceso a Zantivo:',
    link,
    '',
    '📱 Ábrelo en tu móvil e introduce tu PIN personal para entrar directamente al panel.',
  ].join('\n')
  if (phone) return writeOnWhatsApp(phone, message)
  try {
    await navigator.clipboard.writeText(message)
    showToast('Enlace copiado al portapapeles ✓')
  } catch {
    // only pages opened over HTTPS reach the clipboard
    await openDialog(close => ({
      title: `Acceso de ${name}`,
      size: 'small',
      close,
      body: html`<div class="pb-2">${copyField('Copia este enlace:', link)}</div>`,
    }))
  }
}
