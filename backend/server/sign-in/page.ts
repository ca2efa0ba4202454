/** The few pages that the sign-in shows itself, outside of any app. */
import type { FastifyReply } from 'fastify'

/** `content` is markup of our own; whatever comes from outside is escaped before it gets here. */
export function sendPage(reply: FastifyReply, title: string, content: string) {
  return reply
    .type('text/html; charset=utf-8')
    .header(
      'content-security-policy',
      "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'",
    )
    .header('referrer-policy', 'no-referrer')
    .send(`<!doctype html>
<html lang="es">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <title>Zantivo — ${title}</title>
    <style>
      body { font: 1.125rem/1.5 system-ui, sans-serif; color: #13203a; background: #f5f6f8; margin: 0;
        min-height: 100vh; display: grid; place-content: center; padding: 1.5rem }
      main { max-width: 26rem; background: #fff; border-radius: 1rem; padding: 2rem }
      h1 { margin-top: 0; font-size: 1.5rem }
      input { font: inherit; width: 100%; box-sizing: border-box; padding: .75rem; margin: .25rem 0 1rem;
        border: 1px solid #c5ccd8; border-radius: .75rem }
      a, button { font: inherit; font-weight: 600; display: inline-block; color: #fff; background: #0f6fd1;
        border: 0; border-radius: .75rem; padding: .75rem 1.25rem; text-decoration: none; cursor: pointer }
    </style>
  </head>
  <body>
    <main>
      <h1>${title}</h1>
      ${content}
    </main>
  </body>
</html>
`)
}
