/** Stores a campaign as its editor holds it. Whatever was written or pasted there is cleaned first. */
import { aside } from '../server/aside/index.ts'
import { httpFunction } from '../server/http-function.ts'

export default httpFunction('save-campaign', async (campaign, caller, { db }) => {
  await db.as(caller, query =>
    query(`select access.must_work_for($1::text::uuid, 'Manager')`, [campaign.local_id]),
  )
  const cleaned = { ...campaign, email_html: await aside(caller, 'cleanMail', campaign.email_html) }
  await db.withAllRights(query =>
    query('select private.save_campaign($1::text::jsonb)', [JSON.stringify(cleaned)]),
  )
  return {}
})
