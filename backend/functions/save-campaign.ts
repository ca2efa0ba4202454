/** Stores a campaign as its editor holds it. Whatever was written or pasted there is cleaned first. */
import type { Campaign } from '../../domain/campaigns.ts'
import { aside } from '../server/aside/index.ts'
import type { HttpFunction } from '../server/functions.ts'

/** A new campaign has its id from the page: sent again, it is the same one. */
const saveCampaign: HttpFunction<Partial<Campaign>> = async (campaign, caller, { db }) => {
  await db.as(caller, query =>
    query(`select access.must_work_for($1::text::uuid, 'Manager')`, [campaign.local_id ?? null]),
  )
  const cleaned = { ...campaign, email_html: await aside(caller, 'cleanMail', campaign.email_html) }
  await db.withAllRights(query =>
    query('select private.save_campaign($1::text::jsonb)', [JSON.stringify(cleaned)]),
  )
}

export default saveCampaign
