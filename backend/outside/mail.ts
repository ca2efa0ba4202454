/** Sends mail through the mail server of the settings; without one, keeps each mail as a file to look at. */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createTransport } from 'nodemailer'
import type { Settings } from '../server/settings.ts'

export interface Mail {
  to: string
  subject: string
  /** Paragraphs with an empty line between them. An address or a code that stands alone is made large. */
  text: string
  /** The mail server gets it; the file of a mail that is not sent leaves it out. */
  attachments?: { filename: string; content: Buffer }[]
  /** What a restaurant writes to its customers: its own page, in its own name. */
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
  /** There is no mail server: nobody gets them. */
  isKept?: boolean
}

export function openMailer({ mailUrl, mailFrom, campaignFrom, dataDir }: Settings): Mailer {
  const senderOf = ({ campaign }: Mail) =>
    campaign ? { name: campaign.from, address: campaignFrom } : mailFrom
  if (!mailUrl) return { isKept: true, send: mail => keepAsFile(join(dataDir, 'mail'), senderOf(mail), mail) }
  const patience = { connectionTimeout: 5000, greetingTimeout: 5000, socketTimeout: 10_000 }
  const server = createTransport({ url: mailUrl, ...patience })
  return {
    async send(mail) {
      // one address: a list of them is refused
      const to = { name: '', address: mail.to }
      const { campaign, ...rest } = mail
      await server.sendMail({
        ...rest,
        from: senderOf(mail),
        to,
        html: campaign?.html ?? asHtml(mail.text),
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

async function keepAsFile(folder: string, sender: Sender, { to, subject, text, campaign }: Mail) {
  const from = typeof sender === 'string' ? sender : `${sender.name} <${sender.address}>`
  const name = `${new Date().toISOString().replaceAll(':', '.')} ${to} ${subject}`
    .replace(/[^\p{L}\d@. +-]/gu, '')
    // a system takes no longer ones
    .slice(0, 120)
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, `${name}.txt`), `De: ${from}\nPara: ${to}\nAsunto: ${subject}\n\n${text}\n`)
  if (campaign) await writeFile(join(folder, `${name}.html`), campaign.html)
}

/**
 * What became of a mail that failed: its address takes none, the server takes none now, or nobody knows, as the connection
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
  /** What the mail server said, and to which of our words. */
  responseCode?: number
  command?: string
  code?: string
  syscall?: string
  timeoutType?: string
}

function asHtml(text: string) {
  const paragraphs = text.split(/\n{2,}/).map(paragraph => {
    const safe = asText(paragraph).replaceAll('\n', '<br>')
    if (/^https?:\S+$/.test(paragraph))
      return `<a href="${safe}" style="display:inline-block;background:#0f6fd1;color:#fff;border-radius:8px;padding:12px 20px;text-decoration:none">Abrir el enlace</a>`
    if (/^\d{4,8}$/.test(paragraph))
      return `<strong style="font-size:32px;letter-spacing:6px">${safe}</strong>`
    return safe.replace(/https?:\/\/[^\s<]+/g, address => `<a href="${address}">${address}</a>`)
  })
  return `<div style="font:16px/1.5 system-ui,sans-serif;color:#13203a;max-width:520px;margin:auto;padding:24px">
${paragraphs.map(paragraph => `<p>${paragraph}</p>`).join('\n')}
</div>`
}

const asText = (text: string) => text.replace(/[&<>"']/g, letter => `&#${letter.charCodeAt(0)};`)
