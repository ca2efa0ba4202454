/** The restaurant's card terminals and payment services, within the settings of its devices. */
import type { PaymentSettings } from '../../../domain/settings.ts'
import { isCardServiceOn } from '../../../domain/web-orders.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { confirmDelete, newForm, once } from '../../shared/kit/index.ts'
import { savePageForm } from '../../shared/kit/page-form.ts'
import { showToast } from '../../shared/toast.ts'
import { changeRestaurant, type Restaurant, restaurant } from '../restaurant.ts'
import { page } from '../state.ts'

export const form = newForm('pay', {
  stripe_enabled: false,
  /** Only a new one: the stored one never comes back. */
  stripe_key: '',
  /** Likewise. */
  stripe_webhook_secret: '',
  mypos_enabled: false,
  mypos_model: 'go2',
  mypos_tid: '',
  mypos_wallet: '',
  mypos_api_user: '',
  bank_enabled: true,
  nfc_enabled: false,
})
type Integrations = typeof form.values

export function storedIn(row: Restaurant): Integrations {
  const stored = row.config_impresoras.integraciones ?? {}
  return {
    stripe_enabled: isCardServiceOn(row),
    stripe_key: '',
    stripe_webhook_secret: '',
    mypos_enabled: stored.mypos_enabled === true,
    mypos_model: stored.mypos_model || 'go2',
    mypos_tid: stored.mypos_tid ?? '',
    mypos_wallet: stored.mypos_wallet ?? '',
    mypos_api_user: stored.mypos_api_user ?? '',
    bank_enabled: stored.bank_enabled !== false,
    nfc_enabled: stored.nfc_enabled === true,
  }
}

/** The printers stand in the same object, and are others' work. */
const withIntegrations = ({ config_impresoras }: Restaurant, changes: PaymentSettings) => ({
  config_impresoras: {
    ...config_impresoras,
    integraciones: { ...config_impresoras.integraciones, ...changes },
  },
})

/** Told at the field: guests would find out at their last step. */
async function isKeyAccepted(key: string) {
  const { error } = await backendClient.functions.invoke('try-card-key', { local_id: page.adminLocalId, key })
  if (!error) return true
  form.wrong.stripe_key = error.message
  redraw()
  document.getElementById('pay-stripe_key')?.focus()
  return false
}

export const saveIntegrations = () =>
  savePageForm(
    form,
    async typed =>
      (!typed.stripe_key || (await isKeyAccepted(typed.stripe_key))) &&
      changeRestaurant(row => {
        const { stripe_key, stripe_webhook_secret, ...now } = { ...storedIn(row), ...typed }
        // an empty key would remove the one that is stored
        const keys = {
          ...(stripe_key && { stripe_key }),
          ...(stripe_webhook_secret && { stripe_webhook_secret }),
        }
        return withIntegrations(row, { ...now, ...keys })
      }),
    '🚀 Integraciones actualizadas con éxito.',
  )

export const hasCardKey = () => Boolean(restaurant.row?.config_impresoras.integraciones?.stripe_key)

export const hasNoticeSecret = () =>
  Boolean(restaurant.row?.config_impresoras.integraciones?.stripe_webhook_secret)

/** Where Stripe tells this restaurant's service what has been paid. */
export const noticeAddress = () => `${backendClient.settings.siteUrl}/functions/stripe/${restaurant.row?.id}`

export async function removeCardKey() {
  const question = '¿Quitar la clave de Stripe? Dejarán de aceptarse pedidos online.'
  if (!(await confirmDelete(question, '🔑', 'Quitar'))) return
  await once('card-key', async () => {
    if (await changeRestaurant(row => withIntegrations(row, { stripe_key: '', stripe_webhook_secret: '' })))
      showToast('Clave quitada')
  })
}
