/** Sanitizes the markup of a mail, whoever wrote it: nothing in it runs, asks for input or reaches out of its place. */
import sanitize from 'sanitize-html'
import { RequestError } from '../server/errors.ts'

const looks = ['style', 'align', 'valign', 'width', 'height', 'bgcolor', 'title', 'dir', 'lang']

const tags = `div p span br hr h1 h2 h3 h4 h5 h6 center font blockquote pre code section header footer article
  b strong i em u s small big sub sup mark a img ul ol li table caption thead tbody tfoot tr td th`

const rules: sanitize.IOptions = {
  allowedTags: tags.split(/\s+/),
  allowedAttributes: {
    '*': looks,
    a: ['href'],
    img: ['src', 'alt', 'border'],
    font: ['color', 'face', 'size'],
    table: ['border', 'cellpadding', 'cellspacing', 'role'],
    td: ['colspan', 'rowspan'],
    th: ['colspan', 'rowspan'],
  },
  allowedSchemes: ['http', 'https', 'mailto', 'tel'],
  allowProtocolRelative: false,
}

export const cleanMarkup = (markup: string) => sanitize(markup, rules)

/** Mail programs cut a longer mail off, or take it for an advertisement. */
const longest = 200_000
/** No mail has hundreds of things one inside the other, and reading thousands of them takes seconds. */
const deepest = 500

/** The same for the mail that somebody has written, who hears of what cannot be in it. */
export function cleanMail(given: unknown) {
  const markup = typeof given === 'string' ? given : ''
  if (/<img[^>]{0,200}\ssrc="data:/i.test(markup))
    throw new RequestError(
      400,
      'pasted_picture',
      'Las imágenes pegadas no llegan en un email. Quítala y añádela en «Generar con IA».',
    )
  if (markup.length > longest) throw tooLong()
  let depth = 0
  return sanitize(markup, {
    ...rules,
    onOpenTag: () => {
      if (++depth > deepest) throw tooLong()
    },
    onCloseTag: () => {
      depth--
    },
  }).trim()
}

const tooLong = () =>
  new RequestError(400, 'too_long', 'El email es demasiado largo. Quita texto o formato y guárdalo otra vez.')

/** The words of a whole mail for programs that show no markup. Links keep their address. */
export function asPlainText(mail: string) {
  let address = ''
  const body = mail
    .slice(mail.indexOf('<body'))
    .replace(/<a [^<>]*>|<\/a>/g, tag => {
      const before = address
      address = tag.match(/href="(http[^"]*)"/)?.[1] ?? ''
      return tag === '</a>' && before ? ` (${before}) ` : ''
    })
    .replace(/<br[^<>]*>|<\/(p|div|h\d|tr|li)>/gi, '\n')
  return sanitize(body, { allowedTags: [], allowedAttributes: {} })
    .replace(/&#(\d+);/g, (_, code) => String.fromCodePoint(Number(code)))
    .replace(/&(amp|lt|gt|quot);/g, (_, name: keyof typeof signs) => signs[name])
    .replace(/[^\S\n]+/g, ' ')
    .replace(/\s*\n\s*/g, '\n')
    .trim()
}

const signs = { amp: '&', lt: '<', gt: '>', quot: '"' }
