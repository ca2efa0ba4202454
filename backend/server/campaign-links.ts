/** Requests that campaign mails make by themselves. No answer says whether there is such a mail or customer. */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { turnOf } from './database/index.ts'
import { callerOrStranger, type Ground } from './ground.ts'

const clearPicture = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64')

const uuid = '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}'

export default async function campaignLinks(app: FastifyInstance, { ground }: { ground: Ground }) {
  const change = async (request: FastifyRequest, sql: string, value: string) =>
    ground.db.withAllRights(query => query(sql, [value]), turnOf(await callerOrStranger(request, ground)))

  // a program that only checks the address has not opened the mail
  app.get<{ Params: { mail: string } }>(
    `/:mail(^${uuid}).gif`,
    { exposeHeadRoute: false },
    async (request, reply) => {
      await change(request, 'select private.campaign_mail_opened($1::text::uuid)', request.params.mail)
      return reply.type('image/gif').header('cache-control', 'no-store').send(clearPicture)
    },
  )

  // the button that mail programs show beside a mail; what they send along says nothing more
  app.removeAllContentTypeParsers()
  app.addContentTypeParser('*', { parseAs: 'buffer', bodyLimit: 10_000 }, (_request, _body, done) =>
    done(null),
  )
  app.post<{ Params: { token: string } }>(`/baja/:token(^${uuid}$)`, async request => {
    await change(request, 'select private.leave_mails($1::text::uuid, true)', request.params.token)
    return {}
  })
  // others open that address in a browser
  app.get<{ Params: { token: string } }>(
    `/baja/:token(^${uuid}$)`,
    { exposeHeadRoute: false },
    async (request, reply) => reply.redirect(`/baja?c=${request.params.token}`),
  )
}
