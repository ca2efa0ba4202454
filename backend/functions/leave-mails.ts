/** For the page behind "Darse de baja": says whose mails they are, and takes the customer off the list when asked to. */
import type { HttpFunction } from '../server/functions.ts'

/** `restaurante` is null when nobody gets mails by this token. */
const leaveMails: HttpFunction<{ token?: unknown; baja?: unknown }> = async (
  { token, baja },
  _caller,
  { db },
) => {
  if (typeof token !== 'string' || !/^[0-9a-f-]{36}$/.test(token)) return { restaurante: null }
  const [answer] = await db.withAllRights(query =>
    query<{ restaurante: string | null }>(
      'select private.leave_mails($1::text::uuid, $2::text::boolean) as restaurante',
      [token, String(baja === true)],
    ),
  )
  return answer
}

export default leaveMails
