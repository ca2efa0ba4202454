/*
 * Follows a button from its link through the restaurant's own texts to the element that is pasted
 * into a page.
 */
import { expect, test } from 'vitest'
import { buttonsWith, elementOf, linkOf } from './web-buttons.ts'

test('a button leads to its page, in its colour and with its text as it was typed', () => {
  const link = linkOf('llevar', 'https://zantivo.es', '1')
  // A text of spaces alone counts as missing, so `text_reservas` keeps its usual words.
  const texts = buttonsWith({ text_llevar: 'Pide & <ven>', color_llevar: '#123456', text_reservas: ' ' })
  expect(texts.text_reservas).toBe('Reservar Mesa')
  const element = elementOf('llevar', link, texts)
  expect(element).toMatch(
    /^<a href="https:\/\/zantivo\.es\/llevar\/\?local=1" style="[^"]+" target="_blank">/,
  )
  expect(element).toContain('background:#123456bf;color:#ffffff;')
  expect(element).toContain('box-shadow:0 8px 32px #12345659,')
  expect(element).toMatch(/>🛍️ Pide &#38; &#60;ven&#62;<\/a>$/)
})
