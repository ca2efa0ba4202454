import { createServer } from 'node:net'
import { expect, test } from 'vitest'
import { readSettings } from '../server/settings.ts'
import { mailProblem } from './mail-check.ts'

/** A mail server that refuses what matches. */
async function refusing(pattern: RegExp) {
  const heard: string[] = []
  const server = createServer(socket => {
    socket.write('220 here\r\n')
    socket.on('error', () => {})
    socket.on('data', data => {
      heard.push(String(data).trim())
      if (String(data).startsWith('EHLO')) return socket.write('250-here\r\n250 AUTH PLAIN\r\n')
      socket.write(pattern.test(String(data)) ? '553 Sender address rejected: not yours\r\n' : '250 ok\r\n')
    })
  })
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  const { port } = server.address() as { port: number }
  return { port, heard, close: () => server.close() }
}

test.each([
  [/^AUTH/, 'MAIL_URL: no se puede enviar ningún correo'],
  [/^MAIL FROM:<hola@mar/, 'MAIL_FROM: el servidor de correo no acepta este remitente'],
  // some servers say so a step later
  [/^RCPT TO:<club@mar/, 'CAMPAIGN_FROM: el servidor de correo no acepta este remitente'],
  [/^DATA/, null],
])('a server that refuses %s: %s', async (pattern, told) => {
  const server = await refusing(pattern)
  const problem = await mailProblem(
    readSettings({
      MAIL_URL: `smtp://eva:secreto@127.0.0.1:${server.port}`,
      MAIL_FROM: 'Mar <hola@mar.example>',
      CAMPAIGN_FROM: 'club@mar.example',
    }),
  )
  server.close()
  expect(problem).toEqual(told && expect.stringContaining(told))
  // nothing is sent
  expect(server.heard).not.toContain('DATA')
})
