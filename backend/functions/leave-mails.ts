/** For the page behind "Darse de baja": says whose mails they are, and takes the customer off the list when asked to. */
import { httpFunction } from '../server/http-function.ts'

export default httpFunction('leave-mails', async ({ token, baja = false }, _caller, { db }) => {
  if (!token || !/^[0-9a-f-]{36}$/.test(token)) return { restaurante: null }
  const [answer] = await db.withAllRights(query =>
    query<{ restaurante: string | null }>(
      'select private.leave_mails($1::text::uuid, $2::text::boolean) as restaurante',
      [token, String(baja)],
    ),
  )
  return answer
})
