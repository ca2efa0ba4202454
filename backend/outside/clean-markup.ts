/** Markup of a mail, whoever wrote it, without what runs, asks for input or reaches out of its place. */
import sanitize from 'sanitize-html'
import { RequestError } from '../server/errors.ts'

const looks = ['style', 'align', 'valign', 'width', 'height', 'bgcolor', 'title', 'dir', 'lang']

const rules: sanitize.IOptions = {
  allowedTags: [
    ...[
      'div',
      'p',
      'span',
      'br',
      'hr',
      'h1',
      'h2',
      'h3',
      'h4',
      'h5',
      'h6',
      'center',
      'font',
      'blockquote',
      'pre',
      'code',
    ],
    ...[
      'b',
      'strong',
      'i',
      'em',
      'u',
      's',
      'small',
      'big',
      'sub',
      'sup',
      'mark',
      'a',
      'img',
      'ul',
      'ol',
      'li',
    ],
    ...[
      'table',
      'thead',
      'tbody',
      'tfoot',
      'tr',
      'td',
      'th',
      'caption',
      'section',
      'header',
      'footer',
      'article',
    ],
  ],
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

/** The same for what somebody has written, who hears of what cannot be in a mail. */
export function cleanMail(given: unknown) {
  const markup = typeof given === 'string' ? given : ''
  if (/<img[^>]{0,200}\ssrc="data:/i.test(markup))
    throw new RequestError(
      400,
      'pasted_picture',
      'Las imágenes pegadas no llegan en un email. Quítala y añádela en «Generar con IA».',
    )
  if (markup.length > longest) throw new RequestError(400, 'too_long', 'El email es demasiado largo.')
  return cleanMarkup(markup).trim()
}

/** The same words for programs that show no markup. Links keep their address. */
export const asPlainText = (markup: string) =>
  sanitize(
    markup
      .replace(/<(head|title)[\s>].*?<\/\1>/gis, '')
      .replace(/<a [^>]*href="(http[^"]*)"[^>]*>(.*?)<\/a>/gis, '$2 ($1)')
      .replace(/<br[^>]*>|<\/(p|div|h\d|tr|li)>/gi, '\n'),
    { allowedTags: [], allowedAttributes: {} },
  )
    .replace(/&#(\d+);/g, (_, code) => String.fromCodePoint(Number(code)))
    .replace(/&(amp|lt|gt|quot);/g, (_, name: 'amp') => ({ amp: '&', lt: '<', gt: '>', quot: '"' })[name])
    .replace(/[ \t]*\n\s*/g, '\n')
    .trim()
