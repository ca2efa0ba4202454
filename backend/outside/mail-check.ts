/** Asks the mail server once, at the start: otherwise the first to notice is somebody who waits for a mail. */
import { once } from 'node:events'
import type { Socket } from 'node:net'
import { promisify } from 'node:util'
import { createTransport } from 'nodemailer'
import SMTPConnection from 'nodemailer/lib/smtp-connection/index.js'
import type { Settings } from '../server/settings.ts'

const patience = { connectionTimeout: 5000, greetingTimeout: 5000, socketTimeout: 5000 }

/** The fault of the mail server or of a sender, for whoever runs the service; null when all is well. */
export async function mailProblem({ mailUrl, mailFrom, campaignFrom }: Settings): Promise<string | null> {
  if (!mailUrl) return null
  const server: SMTPConnection.Options & { auth?: SMTPConnection.AuthenticationCredentials } =
    createTransport({
      url: mailUrl,
      ...patience,
    }).options
  const connection = new SMTPConnection(server)
  try {
    await new Promise<void>((resolve, reject) => {
      connection.once('error', reject)
      connection.connect(error => (error ? reject(error) : resolve()))
    })
    if (server.auth) await promisify(connection.login.bind(connection))(server.auth)
    const senders = { MAIL_FROM: mailFrom.replace(/^.*<|>.*$/g, ''), CAMPAIGN_FROM: campaignFrom }
    for (const [setting, sender] of Object.entries(senders)) {
      const refusal = await refusalOf(connection._socket as Socket, sender)
      if (refusal) return `${setting}: el servidor de correo no acepta este remitente: ${refusal}`
    }
    return null
  } catch (error) {
    return `MAIL_URL: no se puede enviar ningún correo: ${(error as Error).message}`
  } finally {
    connection.close()
  }
}

/** Begins a mail from this sender, and leaves it at that. Many servers judge the sender when they hear the receiver. */
async function refusalOf(socket: Socket, sender: string) {
  const say = async (words: string) => {
    socket.write(`${words}\r\n`)
    const [answer] = await once(socket, 'data', { signal: AbortSignal.timeout(patience.socketTimeout) })
    return String(answer).trim()
  }
  socket.removeAllListeners('data')
  const toSender = await say(`MAIL FROM:<${sender}>`)
  if (toSender.startsWith('5')) return toSender
  const toReceiver = await say(`RCPT TO:<${sender}>`)
  await say('RSET')
  return /^5.*sender/i.test(toReceiver) ? toReceiver : null
}
