/** Finds in the words of an AI model what it was asked for. */

/** Models like to put a fence around what they were asked for, or a sentence before it. */
export function parseJsonIA(answer: string): unknown {
  const fenced = /```json\s*([\s\S]*?)```/i.exec(answer) ?? /```([\s\S]*?)```/.exec(answer)
  const text = fenced?.[1].trim() || answer
  const between = (first: string, last: string) => text.slice(text.indexOf(first), text.lastIndexOf(last) + 1)
  const [list, object] = [between('[', ']'), between('{', '}')]
  // whichever begins first holds the other one
  const inOrder = text.indexOf('[') < text.indexOf('{') ? [list, object] : [object, list]
  for (const part of [text, ...inOrder]) {
    try {
      return JSON.parse(part)
    } catch {
      // a part of it may do
    }
  }
  throw new Error('Respuesta sin JSON válido')
}
