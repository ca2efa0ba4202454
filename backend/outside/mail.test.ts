import { createServer, type Socket } from 'node:net'
import { expect, test } from 'vitest'
import { readSettings } from '../server/settings.ts'
import { openMailer } from './mail.ts'

const mail = {
  to: 'ana@casa.es',
  subject: 'Tu código',
  text: 'Hola, <Ana>:\n\n123456\n\nVer tu pedido:\nhttps://zantivo.example/a?b=1&c=2',
  face: { name: 'Casa «Paca» & hija', logo: 'https://zantivo.example/logo.png', color: '#ffe600' },
}

/** A mail server that takes one mail and keeps what it was sent. */
function mailServer(answers: (line: string) => string) {
  let heard = ''
  const server = createServer((socket: Socket) => {
    socket.write('220 here\r\n')
    socket.on('data', data => {
      heard += data
      const answer = answers(String(data))
      if (answer) socket.write(`${answer}\r\n`)
    })
  })
  return new Promise<{ url: string; heard: () => string; close: () => void }>(resolve =>
    server.listen(0, '127.0.0.1', () => {
      const { port } = server.address() as { port: number }
      resolve({ url: `smtp://127.0.0.1:${port}`, heard: () => heard, close: () => server.close() })
    }),
  )
}

test('a mail goes to one address as text and as a page, with nothing of its text taken for markup', async () => {
  const server = await mailServer(line => {
    if (line.startsWith('DATA')) return '354 go on'
    if (line.startsWith('QUIT')) return '221 bye'
    return /^(EHLO|MAIL|RCPT)/.test(line) || line.endsWith('\r\n.\r\n') ? '250 ok' : ''
  })
  const { send } = openMailer(readSettings({ MAIL_URL: server.url }))
  await send(mail)
  await expect(send({ ...mail, to: 'ana@casa.es, eva@casa.es' })).rejects.toThrow()
  server.close()
  const html = server
    .heard()
    .split('text/html')[1]
    .replace(/=\r\n(\.(?=\.))?/g, '')
  expect(html).toContain('Hola, &#60;Ana&#62;:')
  expect(html).toContain('>123456</strong>')
  expect(html).toMatch(
    /href=3D"https:\/\/zantivo.example\/a\?b=3D1&#38;c=3D2"[^>]*color:#000000[^>]*>Ver tu pedido</,
  )
  expect(html).toMatch(/<img src=3D"https:\/\/zantivo.example\/logo.png"/)
  expect(html).toMatch(/&#38; hija/)
})

test('a mail server that refuses or is gone fails the mail at once', async () => {
  const server = await mailServer(() => '550 no')
  await expect(openMailer(readSettings({ MAIL_URL: server.url })).send(mail)).rejects.toThrow()
  server.close()
  await expect(openMailer(readSettings({ MAIL_URL: 'smtp://127.0.0.1:1' })).send(mail)).rejects.toThrow()
})
