/** A mail server that keeps what it takes, refuses the addresses that it is told to, and may be slow. */
import { createServer, type Socket } from 'node:net'

/**
 * `refuses` is tested against the address in each RCPT line; by default it matches only an empty
 * one, so a RCPT without angle brackets gets 550. `slow` is in milliseconds and delays only the
 * answer to a mail's content.
 */
export async function openMailServer({ refuses = /^$/, slow = 0 } = {}) {
  const taken: { to: string; content: string }[] = []
  const sockets = new Set<Socket>()
  const server = createServer(socket => {
    sockets.add(socket)
    socket.on('error', () => {})
    socket.on('close', () => sockets.delete(socket))
    const say = (line: string) => socket.write(`${line}\r\n`)
    let to = ''
    let heard = ''
    let isContent = false
    say('220 here')
    socket.on('data', async data => {
      // A chunk may end anywhere, so text gathers here until a whole line or the closing dot has
      // come.
      heard += data
      if (isContent) {
        if (!heard.endsWith('\r\n.\r\n')) return
        // The state goes back to commands before the wait, so what arrives meanwhile is not added
        // to this mail.
        const content = heard
        ;[heard, isContent] = ['', false]
        await new Promise(resolve => setTimeout(resolve, slow))
        taken.push({ to, content: readable(content) })
        return say('250 taken')
      }
      const lines = heard.split('\r\n')
      // The piece after the last line end waits for its rest: `RSET\r\nDA` gives the line `RSET`
      // and keeps `DA`.
      heard = lines.pop() ?? ''
      for (const line of lines) {
        if (line.startsWith('RCPT')) {
          to = line.match(/<(.*?)>/)?.[1] ?? ''
          say(refuses.test(to) ? '550 nobody here' : '250 ok')
        } else if (line === 'DATA') {
          isContent = true
          say('354 go on')
        } else if (line === 'QUIT') socket.end('221 bye\r\n')
        else say('250 ok')
      }
    })
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as { port: number }
  return {
    url: `smtp://127.0.0.1:${port}`,
    taken,
    // `server.close()` only stops new connections and lets open ones go on, so these are destroyed
    // first.
    close() {
      for (const socket of sockets) socket.destroy()
      server.close()
    },
  }
}

/** Without the line ends and signs that mails are packed with. */
const readable = (content: string) =>
  content
    .replace(/=\r\n/g, '')
    .replace(/((?:=[0-9A-F]{2})+)/g, bytes => Buffer.from(bytes.replaceAll('=', ''), 'hex').toString())
