/** What is made of a model's answer before it stands in a mail. */
import { expect, test } from 'vitest'
import { read } from './write-campaign.ts'

/**
 * Kept without a host, as `read` gets it. The case with the picture puts a host before it and
 * writes it in capitals, and it must still be found.
 */
const logo = '/files/regalos/logos/logo_1.png'

// Each case holds the answer, the subject and the message expected.
test.each([
  ['ASUNTO: Vuelve, {{nombre}}\n<p>Hola</p>', 'Vuelve, {{nombre}}', '<p>Hola</p>'],
  ['```html\nASUNTO: Hola\n<p>Uno</p>\n```', 'Hola', '<p>Uno</p>'],
  ['<p>Sin asunto</p>', null, '<p>Sin asunto</p>'],
  [
    `<p>a</p><img src="https://x.es${logo.toUpperCase()}"><img src="https://x.es/plato.jpg" />`,
    null,
    '<p>a</p><img src="https://x.es/plato.jpg" />',
  ],
  ['<p onclick="x()">a</p><script>x()</script><a href="javascript:x()">b</a>', null, '<p>a</p><a>b</a>'],
])('%s', (answer, asunto, html) => expect(read(answer, logo)).toEqual({ asunto, html }))
