/** Somebody who might become a customer is put into the pipeline. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { publish } from '../../shared/handlers.ts'
import { sendOnce } from '../../shared/idempotency-key.ts'
import {
  choice,
  closeDialogs,
  longText,
  newForm,
  numberField,
  numberIn,
  openForm,
  text,
} from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { soldPlans } from '../sale-terms.ts'
import { board, loadPipeline } from './board.ts'

/**
 * All strings, as the fields hold them. The monthly value becomes a number only when it is saved.
 */
const blank = {
  account: '',
  value: '0',
  plan: '',
  contact: '',
  email: '',
  phone: '',
  source: '',
  notes: '',
}

/**
 * The keys are what gets stored, the words are only shown. The empty key stands for no choice and
 * is saved as null.
 */
const sources = {
  '': '—',
  inbound: 'Inbound (web)',
  outbound: 'Outbound (llamada fría)',
  recomendacion: 'Recomendación',
  evento: 'Feria/Evento',
  otro: 'Otro',
}

/**
 * Opens a fresh form, and reads the board again only if a deal was stored.
 */
export async function openNewDealModal() {
  const form = newForm('new-deal', blank)
  // The name is both key and label, so the name of the plan is what gets stored: a plan called Pro
  // becomes `['Pro', 'Pro']`.
  const plans = soldPlans().map(({ nombre }) => [nombre, nombre])
  const stored = await openForm(form, {
    title: 'Nuevo Deal',
    button: 'Crear Deal',
    doing: 'Creando…',
    fields: () => html`
      ${text(form, 'account', { label: 'Nombre cuenta', required: 'Escribe el nombre de la cuenta.', most: 200 })}
      <div class="grid grid-cols-2 gap-4">
        ${numberField(form, 'value', { label: 'MRR €/mes', whole: true, most: 1_000_000 })}
        ${choice(form, 'plan', { label: 'Plan objetivo', options: { '': '—', ...Object.fromEntries(plans) } })}
      </div>
      ${text(form, 'contact', { label: 'Contacto', placeholder: 'Nombre del contacto', capitals: 'words', most: 200 })}
      <div class="grid gap-4 sm:grid-cols-2">
        ${text(form, 'email', { label: 'Email', type: 'email', placeholder: 'contacto@restaurante.com', most: 200 })}
        ${text(form, 'phone', { label: 'Teléfono', type: 'tel', placeholder: '+34 600 000 000', most: 50 })}
      </div>
      ${choice(form, 'source', { label: 'Origen', options: sources })}
      ${longText(form, 'notes', { label: 'Notas', most: 10_000 })}`,
    // The result tells whether the deal was stored: an object, even though its `error` is empty,
    // or null after a failure. The code after the dialog tests just that.
    async save() {
      const { account, value, plan, contact, email, phone, source, notes } = form.values
      // The deal goes into the pipeline that the board shows at the moment of saving. Optional
      // fields left empty are sent as null, so a blank source is stored as no source.
      const deal = {
        p_pipeline_id: board.pipeline,
        p_nombre_cuenta: account.trim(),
        p_valor_mrr: numberIn(value),
        p_plan_objetivo: plan || null,
        p_contacto_nombre: contact || null,
        p_contacto_email: email || null,
        p_contacto_telefono: phone || null,
        p_origen: source || null,
        p_notas: notes || null,
      }
      // The whole deal is part of the key, so changed fields make a different request. The `p_id`
      // that comes back travels with the call.
      const { error } = await sendOnce(['deal', deal], p_id =>
        backendClient.rpc('crm_create_deal', { ...deal, p_id }),
      )
      if (!error) return { error }
      console.error('[pipeline]', error)
      showToast(`Error: ${error.message}`, 'error')
      return null
    },
  })
  if (!stored) return
  showToast('Deal creado ✓')
  // The board does not add the deal by itself; this read brings it into its column.
  await loadPipeline()
}
publish({ openNewDealModal, closeNewDealModal: closeDialogs })
