/** How a plain mail looks in a mail program. A text that guests get stands under the face of their restaurant. */
import { asMarkup } from './campaigns.ts'
import { lettersOn, readableOn, white } from './colours.ts'

/** A restaurant as its mails show it. */
export interface Face {
  name: string
  /** The address of a picture. */
  logo: string | null
  color: string | null
}

const ourBlue = '#0f6fd1'

/**
 * Paragraphs have an empty line between them. An address that stands alone is a button, with the words of a line above it that
 * ends in a colon; a code that stands alone is large.
 */
export function asHtml(text: string, face?: Face) {
  const color = face?.color || ourBlue
  const inLetters = readableOn([white], color)
  const paragraphs = text.split(/\n{2,}/).map(paragraph => {
    const [, words = 'Abrir el enlace', address] = /^(?:(.+):\n)?(https?:\S+)$/.exec(paragraph) ?? []
    if (address)
      return `<a href="${asMarkup(address)}" style="display:inline-block;background:${color};color:${lettersOn(color)};border:1px solid ${inLetters};border-radius:10px;padding:12px 20px;font-weight:600;text-decoration:none">${asMarkup(words)}</a>`
    const safe = asMarkup(paragraph).replaceAll('\n', '<br>')
    if (/^\d{4,8}$/.test(paragraph))
      return `<strong style="font-size:32px;letter-spacing:6px">${safe}</strong>`
    return safe.replace(
      /https?:\/\/[^\s<]+/g,
      address => `<a href="${address}" style="color:${inLetters}">${address}</a>`,
    )
  })
  return `<div style="background:#f5f6f8;padding:24px 12px">
<div style="font:16px/1.5 system-ui,sans-serif;color:#13203a;background:#ffffff;max-width:520px;margin:auto;border-radius:16px;overflow:hidden">
${face ? head(face, color) : ''}
<div style="padding:12px 24px">
${paragraphs.map(paragraph => `<p style="margin:16px 0">${paragraph}</p>`).join('\n')}
</div>
</div>
</div>`
}

const head = ({ name, logo }: Face, color: string) =>
  `<div style="border-top:6px solid ${color};padding:24px 24px 0;font-size:20px;font-weight:700">
${logo ? `<img src="${asMarkup(logo)}" alt="" height="56" style="display:block;height:56px;max-width:200px;margin-bottom:8px">` : ''}
${asMarkup(name)}
</div>`
