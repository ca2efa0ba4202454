/** Automatic campaigns look for the customers who have not come for a while. */
import type { DatabaseJob } from './run.ts'

export const automaticCampaigns: DatabaseJob = {
  name: 'campañas automáticas',
  every: 60_000,
  due: 'private.restaurants_with_due_campaigns()',
  task: 'private.launch_due_campaigns',
}
