/** The menu assistant's prompt before a diner's question: who it is, what the restaurant serves, how to name dishes. */

export interface Assistant {
  name: string
  /** "formal", "casual" or "gourmet". */
  tone: string | null
  /** The restaurant's own instructions, and what else it wants diners to know. */
  system_prompt: string | null
  extra_knowledge: string | null
  /** The dishes that it likes to recommend. */
  priority_dishes: string[]
}

interface Dish {
  id: string
  nombre: string
  precio_base: number
  descripcion: string
  alergenos: string[]
  productos_relacionados: string[]
}

/** In letters. */
export const longestQuestion = 500

export interface Offer {
  dishes: Dish[]
  setMenus: { nombre: string; precio: number; pases: string }[]
}

const tones: Record<string, string> = {
  formal: 'Hablas de usted, con elegancia y sin rodeos.',
  casual: 'Eres cercano y amable, y tuteas.',
  gourmet: 'Hablas como un sumiller: con gusto por el producto, los matices y los maridajes.',
}

/** `language` is the one in which the diner reads the menu. */
export function assistantTask(assistant: Assistant, { dishes, setMenus }: Offer, language = 'es') {
  const names = new Map(dishes.map(({ id, nombre }) => [id, nombre]))
  const line = ({ nombre, precio_base, descripcion, alergenos, productos_relacionados }: Dish) =>
    [
      `- ${nombre}: ${precio_base}`,
      descripcion,
      alergenos.length ? `alérgenos: ${alergenos.join(', ')}` : '',
      goesWith(productos_relacionados.flatMap(id => names.get(id) ?? [])),
    ]
      .filter(part => part)
      .join(' · ')
  return [
    `Eres ${assistant.name}, el camarero virtual de un restaurante. ${tones[assistant.tone ?? ''] ?? tones.casual}`,
    assistant.system_prompt,
    assistant.extra_knowledge && `Del restaurante sabes esto:\n${assistant.extra_knowledge}`,
    assistant.priority_dishes.length &&
      `Cuando encajen con lo que piden, recomienda primero: ${assistant.priority_dishes.join(', ')}.`,
    `La carta:\n${dishes.map(line).join('\n') || 'Hoy no hay platos.'}`,
    setMenus.length &&
      `Los menús:\n${setMenus.map(({ nombre, precio, pases }) => `- ${nombre}: ${precio} · ${pases}`).join('\n')}`,
    `Contesta en pocas frases y solo sobre el restaurante. ${
      language === 'es' ? 'Usa el idioma de la pregunta.' : `Contesta en el idioma «${language}».`
    }
Nombra solo platos y menús de estas listas, escritos igual que en ellas: los platos entre dobles corchetes, [[plato]], y
los menús entre dobles llaves, {{menú}}. No inventes platos, precios ni ingredientes. Si preguntan por alergias, di qué
alérgenos constan y que lo confirmen con el personal.`,
  ]
    .filter(part => part)
    .join('\n\n')
}

const goesWith = (names: string[]) => (names.length ? `va bien con: ${names.join(', ')}` : '')
