/** What answers in place of an AI model where the trial printers stand, for restaurants without a key. It says that it is one. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

export const trialTranslations = (texts: Record<string, unknown>[], language: string) =>
  JSON.stringify(
    texts.map(one =>
      Object.fromEntries(
        Object.entries(one).map(([name, text]) => [
          name,
          typeof text === 'string' && text ? `${text} [${language}]` : text,
        ]),
      ),
    ),
  )

const sample = join(import.meta.dirname, '../../apps/public/demo/carta.svg')

/** Whatever the picture shows, it reads the sample menu, as it is written there. */
export async function trialMenu() {
  const dishes: Record<string, string>[] = []
  const texts = (await readFile(sample, 'utf8')).matchAll(/<text class="(dish|about|price)"[^>]*>([^<]*)</g)
  for (const [, kind, text] of texts) {
    if (kind === 'dish') dishes.push({ nombre: text })
    else Object.assign(dishes.at(-1) ?? {}, kind === 'price' ? { precio: text } : { descripcion: text })
  }
  return JSON.stringify(dishes)
}

/** Recommends what the question names, else what is to be recommended, else the first dishes. */
export function trialChat(question: string, dishes: string[], favoured: string[]) {
  const words = question.toLowerCase().match(/\p{L}{4,}/gu) ?? []
  const named = dishes.filter(dish => words.some(word => dish.toLowerCase().includes(word)))
  const chosen = [named, favoured, dishes].find(some => some.length)?.slice(0, 2) ?? []
  const advice = chosen.length
    ? ` Te recomendaría ${chosen.map(dish => `[[${dish}]]`).join(' o ')}.`
    : ' Todavía no hay platos en la carta.'
  return `Soy una respuesta de prueba: sin la llave de la IA no puedo pensar.${advice}`
}
