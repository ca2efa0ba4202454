/*
 * Gives `parseJsonIA` answers as models phrase them, and expects the parsed value or one fixed
 * error.
 */
import { expect, test } from 'vitest'
import { parseJsonIA } from './ai-answer.ts'

test.each([
  ['bare', '{"a":1}', { a: 1 }],
  ['fenced', 'Aquí tienes:\n```json\n{"a":1}\n```\n¡Suerte!', { a: 1 }],
  ['fenced without a name', '```\n[1]\n```', [1]],
  ['a list after a sentence', 'Claro: [{"a":1},{"a":2}]', [{ a: 1 }, { a: 2 }]],
  ['an object that holds a list, between sentences', 'Claro: {"a":["x"]}. ¿Algo más?', { a: ['x'] }],
])('an answer with JSON, %s', (_how, answer, found) => expect(parseJsonIA(answer)).toEqual(found))

// Answers that were cut off have no closing brace, so nothing is left between the braces; `[nada]`
// has its brackets but does not parse.
test.each(['', 'No lo sé.', '{"raciones":4,"notas":"Se cor', '{"a":1', '[nada]'])(
  'an answer without JSON: "%s"',
  answer => expect(() => parseJsonIA(answer)).toThrow('Respuesta sin JSON válido'),
)
