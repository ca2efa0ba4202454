/** Managers whom the owner lets into this restaurant by e-mail. */
import { html } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { copyField } from '../../shared/copy-field.ts'
import { isDemoTab } from '../../shared/demo/tab.ts'
import { publish } from '../../shared/handlers.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { newForm, newList, openDialog, openForm, text } from '../../shared/kit/index.ts'
import { panel } from '../../shared/kit/notice.ts'
import { tableView } from '../../shared/kit/table.ts'
import { siteAddress } from '../../shared/site-address.ts'
import { showToast } from '../../shared/toast.ts'
import { signInLink } from '../restaurants/with-account.ts'
import { shutOut } from '../shut-out.ts'
import { page } from '../state.ts'
import { account, loadCuentaTab } from './account.ts'

/**
 * Lists, adds and revokes the rows that give an email address access to the open restaurant. What
 * `accessTab` draws depends on two shared states: `account.email`, filled by `loadCuentaTab`,
 * chooses between a placeholder, a sign-in prompt and the table, and `managers` fills that table.
 * An invitation goes from the form through `letIn`, which stores the right, to `tell`, which has
 * it mailed or shows a link. The list is read again after a right is added or revoked.
 */
const managers = newList<Rows['locales_accesos']>({
  read: () =>
    backendClient
      .from('locales_accesos')
      .select()
      .eq('local_id', page.adminLocalId)
      .order('creado_el', { ascending: false }),
})

export async function loadEncargados() {
  // Has to finish first, as it sets the `account.email` tested next. For somebody who came in with
  // a PIN alone that is null, and the managers are not read.
  await loadCuentaTab()
  if (account.email) await managers.load()
}

/** Holds only the restaurant: who may enter there says the address with which somebody signs in. */
const linkToHere = () => `${siteAddress()}/admin-panel/login?encargado=${page.adminLocalId}`

/** `isAgain`: the first try may have given the right, but that person has not been told yet. */
async function letIn(email_usuario: string, isAgain: boolean) {
  const rights = backendClient.from('locales_accesos')
  const right = { local_id: page.adminLocalId, email_usuario }
  const answer = await rights.insert(right).select('id').single()
  // 23505 is PostgreSQL's code for a broken unique rule: the row is there already. On a first try
  // that is the answer to show. On a repeat the row may come from the try whose answer was lost,
  // so its id is looked up below and the invitation can go on as if just stored.
  if (!isAgain || answer.error?.code !== '23505') return answer
  return rights.select('id').eq('local_id', right.local_id).eq('email_usuario', email_usuario).single()
}

async function _invitarEncargado() {
  const form = newForm('manager', { email_usuario: '' })
  const question = 'Introduce el correo electrónico del encargado (nombre@ejemplo.com):'
  // The id of the stored right, kept outside `save` because `tell` needs it after the form has
  // closed.
  let access = ''
  /** For whom the answer was lost. */
  let untold = ''
  const isStored = await openForm(form, {
    title: question,
    size: 'small',
    quick: true,
    button: 'Invitar',
    doing: 'Invitando…',
    fields: () =>
      text(form, 'email_usuario', {
        label: question,
        type: 'email',
        alone: true,
        required: 'Escribe su correo.',
        check: typed =>
          /^\S+@\S+\.\S+$/.test(typed.trim()) ? undefined : 'Escribe una dirección de correo válida.',
      }),
    async save() {
      const email = form.values.email_usuario.trim().toLowerCase()
      const { data, error } = await letIn(email, email === untold)
      // After a network error nobody knows whether the row was written, so the address is
      // remembered and the next save of it counts as a repeat. Any other outcome forgets it, so a
      // later duplicate is again reported as one.
      untold = error?.code === 'network' ? email : ''
      if (!error) {
        access = data.id
        return { error }
      }
      form.refusal =
        error.code === '23505'
          ? 'Error: Este email ya tiene acceso a esta sucursal.'
          : `Error: No se pudo añadir al encargado. ${error.message}`
      return null
    },
  })
  // what was refused may have been given elsewhere, or its answer was lost
  if (isStored || form.refusal) managers.load()
  // Comes only after the right is stored, since both the mail and the link are made from its id.
  if (isStored) await tell(access, form.values.email_usuario.trim())
}

/** By mail; where none goes out, the owner passes on a link that lets that person in without one. */
async function tell(acceso_id: string, email: string) {
  // The error is not looked at: without `enviado` in the data, for whatever reason, the dialog
  // with the link follows. The right itself is stored by then and does not depend on the mail.
  const { data } = await backendClient.functions.invoke('invite-manager', { acceso_id })
  if (data?.enviado) return showToast(`Invitación enviada a ${email}`)
  await openDialog(close => ({
    title: 'Pásale tú el enlace',
    close,
    body: html`<p class="mb-4 wrap-break-word">
        <b>${email}</b> ya tiene acceso, pero no le hemos podido enviar el correo. Con este enlace crea su cuenta y entra:
      </p>
      ${copyField('Enlace para encargados', `${linkToHere()}&acceso=${acceso_id}`)}`,
    actions: html`<button class="btn btn-lg" @click=${() => close()}>Cerrar</button>`,
  }))
}

async function _eliminarEncargado(id: string, email: string) {
  const question = `¿Seguro que quieres revocar el acceso a la sucursal para el usuario ${email}?`
  // Nothing is announced or read again unless `shutOut` gives a truthy answer.
  if (!(await shutOut({ id, title: 'Revocar acceso', question, button: 'Revocar' }))) return
  showToast('Acceso revocado')
  await managers.load()
}

publish({ loadEncargados, _invitarEncargado, _eliminarEncargado })

export function accessTab() {
  // Undefined and null must be told apart here. Undefined means that the account has not been read
  // yet and gets a placeholder; with the test below alone, a signed-in owner would be asked to
  // sign in while the page is still loading.
  if (account.email === undefined) return html`<div class="skeleton h-64" aria-busy="true"></div>`
  if (!account.email) return forOwners()
  return html`
    <div class="mb-4 flex flex-wrap items-center gap-3">
      <div class="min-w-0 flex-1 basis-60">
        <h2 class="text-lg font-semibold">Gestión de Encargados</h2>
        <p class="opacity-75">Asigna accesos a esta sucursal.</p>
      </div>
      <button class="btn btn-primary" @click=${_invitarEncargado}>${icon('person_add')} Invitar Encargado</button>
    </div>
    ${tableView(managers, {
      columns: {
        'Email del Encargado': { draw: ({ email_usuario }) => email_usuario },
        'Añadido el': {
          width: '7rem',
          draw: ({ creado_el }) => new Date(creado_el).toLocaleDateString('es-ES'),
        },
        Acciones: {
          width: '5rem',
          kind: 'buttons',
          phone: 'beside',
          draw: ({ id, email_usuario }) =>
            iconButton('delete', 'Eliminar acceso', () => _eliminarEncargado(id, email_usuario)),
        },
      },
      loading: 'Cargando encargados...',
      empty: 'No hay encargados asignados a esta sucursal.',
      sign: 'key',
    })}
    <section class="card mt-4 gap-4 bg-base-100 p-5">
      <p class="text-sm">
        Los encargados accederán únicamente a esta sucursal utilizando este email y la contraseña que ellos mismos elijan
        al registrarse o recuperar contraseña.
      </p>
      ${copyField('Enlace para encargados', linkToHere())}
    </section>`
}

/** The master PIN is known to more people than the one to whom the restaurant belongs. */
const forOwners = () =>
  panel(
    'key',
    'Los accesos los da el dueño con su cuenta.',
    isDemoTab() ? '' : 'Has entrado solo con el PIN. Entra con tu correo.',
    signInLink(''),
  )
