/** A stand-in for the AI model where the trial printers stand, for restaurants without a key. It says that it is one. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fold } from '../../domain/fold.ts'
import { roundMoney, sumMoney } from '../../domain/money.ts'
import { examples } from '../../domain/recipe-assistant.ts'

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
  const texts = (await readFile(sample, 'utf8')).matchAll(
    /<text class="(part|dish|about|price)"[^>]*>([^<]*)</g,
  )
  let seccion = ''
  for (const [, kind, text] of texts) {
    if (kind === 'part') seccion = text
    else if (kind === 'dish') dishes.push({ nombre: text, seccion })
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

/** Answers with the part of the guide that has most words of the question in it. */
export function trialSupport(question: string, guide: string) {
  const words = fold(question).match(/\p{L}{4,}/gu) ?? []
  // what stands in the title too counts twice
  const known = (part: string[]) =>
    part.flatMap(text => words.filter(word => fold(text).includes(word.slice(0, 6)))).length
  const [best] = guide
    .split(/^# /m)
    .map(part => part.trim().split('\n\n'))
    .toSorted((one, other) => known(other) - known(one))
  const answer = known(best)
    ? `Esto dice la guía: ${best[1]}`
    : 'En la guía no encuentro nada sobre eso. Pulsa «Hablar con soporte humano» y te contestará una persona.'
  return `Soy una respuesta de prueba: sin la llave de la IA no puedo pensar. ${answer}`
}

/** The delivery of a greengrocer: the next one, when some have been stored. Then tomatoes have become dearer, and the oil has another name. */
const delivery = (stored: number) => [
  {
    producto: 'Tomate pera',
    cantidad: 10,
    unidad: 'kg',
    precio_unitario: roundMoney(1.8 * 1.1 ** stored),
    iva_pct: 4,
  },
  { producto: 'Patata agria', cantidad: 25, unidad: 'kg', precio_unitario: 0.95, iva_pct: 4 },
  {
    producto: stored ? 'Aceite de oliva virgen extra' : 'Aceite de oliva virgen',
    cantidad: 5,
    unidad: 'l',
    precio_unitario: 7.6,
    iva_pct: 4,
  },
  { producto: 'Servilletas', cantidad: 4, unidad: 'ud', precio_unitario: 2.25, iva_pct: 21 },
]

/** Whatever the picture shows, it reads that delivery. */
export function trialExpense(stored: number, fecha: string) {
  const bought = delivery(stored)
  const lineas = bought.map(line => ({ ...line, total: roundMoney(line.cantidad * line.precio_unitario) }))
  const base = (rate: number) =>
    sumMoney(lineas.filter(line => line.iva_pct === rate).map(line => line.total))
  const [base_4, base_21] = [base(4), base(21)]
  const [iva_4, iva_21] = [roundMoney(base_4 * 0.04), roundMoney(base_21 * 0.21)]
  return JSON.stringify({
    proveedor: 'Frutas La Huerta (muestra)',
    nif: 'B00000000',
    fecha,
    base_4,
    base_21,
    iva_4,
    iva_21,
    total: sumMoney([base_4, base_21, iva_4, iva_21]),
    lineas,
  })
}

/** The first delivery, as the prices of ingredients are asked for. */
export const trialInvoice = () =>
  JSON.stringify(
    delivery(0).map(({ producto, cantidad, unidad, precio_unitario }) => ({
      name: producto,
      quantity: cantidad,
      price: precio_unitario,
      unit: unidad,
      subtotal: roundMoney(cantidad * precio_unitario),
    })),
  )

/** A mail with everything that was asked for in it. */
export function trialCampaign(request: string, hasDiscount: boolean, gift?: string | null) {
  const safe = (text: string) => text.replace(/[<>&]/g, ' ')
  const code = (placeholder: string, ground: string) =>
    `<p style="margin:24px auto;padding:16px;border:2px dashed #b45309;background:${ground};font:bold 24px monospace;text-align:center">${placeholder}</p>`
  return `ASUNTO: Una sorpresa para ti, {{nombre}}
<div style="box-sizing:border-box;max-width:600px;margin:0 auto;padding:24px;background:#fff;font-family:Arial,sans-serif;line-height:1.6;color:#1f2937">
<h1 style="font-size:24px">Hola, {{nombre}}</h1>
<p>Este es un email de prueba: sin la llave de la IA no puedo escribir de verdad. Me has pedido esto:</p>
<p><i>${safe(request)}</i></p>
${hasDiscount ? `<p>Enseña este código al pagar y tendrás tu descuento:</p>${code('{{codigo_descuento}}', '#eff6ff')}` : ''}
${gift ? `<p>Te regalamos: <b>${safe(gift)}</b>. Enseña este código al camarero:</p>${code('{{codigo_regalo}}', '#fef3c7')}` : ''}
<p>¡Te esperamos!</p>
</div>`
}

interface Quiet {
  segmentos: Record<string, number>
  sin_delivery: number
}

export const trialSuggestions = ({ segmentos, sin_delivery }: Quiet) =>
  JSON.stringify([
    {
      emoji: '💤',
      titulo: 'Vuelve a vernos (muestra)',
      descripcion:
        'Muchos clientes llevan tiempo sin venir. Un descuento pequeño suele bastar para que vuelvan.',
      prioridad: 'alta',
      clientes_afectados: segmentos.inactivo ?? 0,
      tipo: 'manual',
      trigger_tipo: null,
      trigger_dias: null,
      audiencia: ['inactivo'],
      asunto_sugerido: 'Te guardamos tu mesa',
    },
    {
      emoji: '🛵',
      titulo: 'Hoy cenas en casa (muestra)',
      descripcion: 'Recuerda el reparto a quien hace dos semanas que no pide.',
      prioridad: 'media',
      clientes_afectados: sin_delivery,
      tipo: 'automatica',
      trigger_tipo: 'sin_delivery',
      trigger_dias: 14,
      audiencia: [],
      asunto_sugerido: '🛵 Esta noche cocinamos nosotros',
    },
    {
      emoji: '👑',
      titulo: 'Gracias a los mejores (muestra)',
      descripcion: 'Un plato de regalo para quien más viene: cuesta poco y se recuerda mucho.',
      prioridad: 'baja',
      clientes_afectados: segmentos.vip ?? 0,
      tipo: 'manual',
      trigger_tipo: null,
      trigger_dias: null,
      audiencia: ['vip'],
      asunto_sugerido: 'Un regalo solo para ti',
    },
  ])

/** Answers the kitchen with the example that its question gives, and says so wherever a text has room for it. */
export function trialRecipeHelp(question: string) {
  const isAbout = (field: string) => question.includes(`"${field}":`)
  const said = 'Muestra: sin la llave de la IA no puedo pensar.'
  const { recipe, component } = examples
  if (isAbout('pasos')) return JSON.stringify({ ...(isAbout('raciones') ? recipe : component), notas: said })
  if (isAbout('precio_sugerido')) {
    const cost = Number(/Coste de materias primas[^\d]*([\d.]+)/.exec(question)?.[1])
    return JSON.stringify({ precio_sugerido: roundMoney(cost / 0.3, 1), razonamiento: said })
  }
  if (isAbout('sugerencia')) {
    const dishes = [...question.matchAll(/^- (.+): venta/gm)]
    return JSON.stringify(dishes.map(([, nombre]) => ({ nombre, sugerencia: said })))
  }
  return '15'
}
