/** Markup of a mail, whoever wrote it, without what runs, asks for input or reaches out of its place. */
import sanitize from 'sanitize-html'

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
