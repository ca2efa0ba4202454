/** A campaign that is being written. */
import type { Campaign } from '../../../../domain/campaigns.ts'
import { inField } from '../../../../domain/typed-number.ts'
import { type Form, newForm } from '../../../shared/kit/index.ts'
import { isBlank, type MailField, markupIn, newMailField } from './mail-field.ts'

const blank = {
  nombre: '',
  tipo: 'automatica',
  trigger_tipo: 'inactividad_general',
  trigger_dias: '30',
  cooldown_dias: '60',
  audiencia_segmentos: [] as string[],
  email_asunto: '',
  discount_type: 'percent',
  discount_value: '10',
  discount_days: '30',
  reward_producto_id: '',
  reward_producto_nombre: '',
}

export interface Draft {
  form: Form<typeof blank>
  mail: MailField
  /** When the campaign that is being changed was last stored, as far as this page knows. */
  seen: string | null
}

const asTyped = (campaign: Partial<Campaign>) => ({
  ...campaign,
  trigger_dias: String(campaign.trigger_dias ?? 30),
  cooldown_dias: String(campaign.cooldown_dias ?? 60),
  discount_value: inField(campaign.discount_value ?? 10),
  discount_days: String(campaign.discount_days ?? 30),
})

export const newDraft = (campaign: Partial<Campaign>): Draft => ({
  form: newForm('campaign', blank, asTyped(campaign)),
  mail: newMailField(campaign.email_html),
  seen: campaign.actualizado_el ?? null,
})

/** Markup that browsers leave in an empty field is no mail. */
export function written(mail: MailField) {
  const markup = markupIn(mail)
  return isBlank(markup) ? '' : markup
}
