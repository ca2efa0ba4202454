/** Stores a campaign as its editor holds it. Whatever was written or pasted there is cleaned first. */
import { aside } from '../server/aside/index.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustWorkFor } from '../server/must-work-for.ts'

export default httpFunction('save-campaign', async (campaign, caller, { db }) => {
  await mustWorkFor(db, caller, campaign.local_id, 'Manager')
  const cleaned = { ...campaign, email_html: await aside(caller, 'cleanMail', campaign.email_html) }
  await db.withAllRights(query =>
    query('select private.save_campaign($1::text::jsonb)', [JSON.stringify(cleaned)]),
  )
  return {}
})
