/** Customers, and campaigns that are written to them. */
import { randomUUID } from 'node:crypto'
import saveCampaign from '../../backend/functions/save-campaign.ts'
import sendCampaign from '../../backend/functions/send-campaign.ts'
import type { Caller, Database } from '../../backend/server/database/index.ts'
import type { Ground } from '../../backend/server/ground.ts'

export const sql = <Row>(db: Database, text: string, ...values: string[]) =>
  db.withAllRights(query => query<Row>(text, values))

/** Known for three months, and wants mails. `lastVisit` is SQL. */
export const customer = (db: Database, restaurant: string, email: string, lastVisit = 'null') =>
  sql(
    db,
    `insert into clientes (local_id, nombre, email, acepta_marketing, creado_el, ultima_visita)
     values ($1::text::uuid, split_part($2, '@', 1), $2, true, now() - interval '90 days', ${lastVisit})`,
    restaurant,
    email,
  )

/** To everybody who has not come for a month. Its markup holds what must not get into a mail. */
export const draft = {
  nombre: 'Vuelve',
  tipo: 'manual',
  estado: 'enviada',
  email_asunto: 'Hola, {{nombre}}',
  email_html: '<p onclick="steal()">Hola, {{nombre}}</p><script>steal()</script><form><input></form>',
  trigger_dias: 30,
  cooldown_dias: 60,
  audiencia_segmentos: ['inactivo'],
  discount_enabled: false,
  reward_enabled: false,
}

export async function saved(ground: Ground, caller: Caller, changes: object) {
  const id = randomUUID()
  await saveCampaign({ ...draft, id, ...changes }, caller, ground)
  return id
}

export const launch = (ground: Ground, caller: Caller, id: string, clave: string = randomUUID()) =>
  sendCampaign({ campana_id: id, clave }, caller, ground)
