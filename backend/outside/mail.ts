/** Sends mail through the mail server of the settings; without one, keeps each mail as a file to look at. */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createTransport } from 'nodemailer'
import { asHtml, type Face } from '../../domain/mail-page.ts'
import type { Settings } from '../server/settings.ts'

export interface Mail {
  to: string
  /** The address for answers; ours reaches nobody. */
  replyTo?: string | null
  subject: string
  /** `asHtml` says how it looks. */
  text: string
  /** The restaurant that writes to its guest. */
  face?: Face
  /** The mail server gets it; the file of a mail that is not sent leaves it out. */
  attachments?: { filename: string; content: Buffer }[]
  /** A restaurant's mail to its customers: its own page, in its own name. */
  campaign?: {
    from: string
    html: string
    /** A POST to this address takes the reader off the list; mail programs have a button for it. */
    wayOut?: string
  }
}

export interface Mailer {
  /** Fails within seconds when the mail server does not take the mail. */
  send(mail: Mail): Promise<void>
  /** There is no mail server: nobody gets the mails. */
  isKept: boolean
}

export function openMailer({ mailUrl, mailFrom, campaignFrom, dataDir }: Settings): Mailer {
  const senderOf = ({ campaign }: Mail) =>
    campaign ? { name: campaign.from, address: campaignFrom } : mailFrom
  if (!mailUrl) return { isKept: true, send: mail => keepAsFile(join(dataDir, 'mail'), senderOf(mail), mail) }
  const patience = { connectionTimeout: 5000, greetingTimeout: 5000, socketTimeout: 10_000 }
  const server = createTransport({ url: mailUrl, ...patience })
  return {
    isKept: false,
    async send(mail) {
      // one address: a list of them is refused
      const only = (address: string) => ({ name: '', address })
      const { campaign, face, ...rest } = mail
      await server.sendMail({
        ...rest,
        from: senderOf(mail),
        to: only(mail.to),
        replyTo: mail.replyTo ? only(mail.replyTo) : undefined,
        html: campaign?.html ?? asHtml(mail.text, face),
        headers: campaign?.wayOut
          ? {
              'List-Unsubscribe': `<${campaign.wayOut}>`,
              'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click',
            }
          : undefined,
      })
    },
  }
}

type Sender = string | { name: string; address: string }

async function keepAsFile(folder: string, sender: Sender, { to, replyTo, subject, text, campaign }: Mail) {
  const from = typeof sender === 'string' ? sender : `${sender.name} <${sender.address}>`
  const name = `${new Date().toISOString().replaceAll(':', '.')} ${to} ${subject}`
    .replace(/[^\p{L}\d@. +-]/gu, '')
    // a system takes no longer ones
    .slice(0, 120)
  await mkdir(folder, { recursive: true })
  const answers = replyTo ? `Responder a: ${replyTo}\n` : ''
  await writeFile(
    join(folder, `${name}.txt`),
    `De: ${from}\n${answers}Para: ${to}\nAsunto: ${subject}\n\n${text}\n`,
  )
  if (campaign) await writeFile(join(folder, `${name}.html`), campaign.html)
}

/**
 * How a mail failed: its address takes none, the server takes none now (a retry may help), or nobody knows, as the connection
 * broke on the way.
 */
export function failureOf(error: unknown): 'refused' | 'later' | 'unknown' {
  const { responseCode, command = '', code = '', syscall, timeoutType = '' } = error as SendingError
  if (responseCode) return responseCode >= 500 && /^(RCPT TO|DATA)$/.test(command) ? 'refused' : 'later'
  // it cannot even be written in a mail
  if (code === 'EENVELOPE') return 'refused'
  const neverBegan =
    syscall === 'connect' || /^(EDNS|EAUTH)$/.test(code) || /^(CONNECT|GREETING)/.test(timeoutType)
  return neverBegan ? 'later' : 'unknown'
}

interface SendingError {
  /** The mail server's answer, and to which of our words. */
  responseCode?: number
  command?: string
  code?: string
  syscall?: string
  timeoutType?: string
}
