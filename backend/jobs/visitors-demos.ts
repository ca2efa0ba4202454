/** Takes the visitors' demos away whose day is over, a few at a time. */
import type { DatabaseJob } from './run.ts'

export const visitorsDemos: DatabaseJob = {
  name: 'demos',
  every: 300_000,
  due: '(select local_id from private.demos where ends_at <= now() order by ends_at limit 50)',
  task: 'private.remove_demo',
}
