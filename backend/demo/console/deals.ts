/** With whom the service is talking: deals on every stage of the pipeline, and what was said on the way there. */
import type { Query } from '../../server/database/index.ts'
import { dayBefore } from '../clock.ts'
import { add, idOf } from '../rows.ts'
import { customers, emailOf } from './restaurants.ts'

/**
 * Writes the sales pipeline of the demo: a list of deals, each with its stage and ages in days,
 * becomes rows of crm_deals and a history in crm_deal_eventos. The order of these stages is the
 * path that a deal has taken, from which its past moves are worked out. Their names must also be
 * those in crm_stages, where the ids are looked up. "Perdido" is kept apart, as it is no step on
 * that path.
 */
const stages = ['Nuevo', 'Contactado', 'Demo', 'Propuesta', 'Negociación', 'Ganado'] as const

interface Deal {
  name: string
  stage: (typeof stages)[number] | 'Perdido'
  /** How many days it has been there, and how long it is known. */
  days: number
  /**
   * Days since the deal was created, so never less than the days in its stage; otherwise its moves
   * would come before its creation.
   */
  known: number
  /**
   * Per month: the hotel's 240 is the "240 € al mes" of its proposal.
   */
  value: number
  plan?: string
  contact?: [nombre: string, email: string, telefono: string]
  source?: 'inbound' | 'outbound' | 'recomendacion' | 'evento' | 'otro'
  notes?: string
  /** Days from now. */
  closes?: number
  /**
   * Placed by its own number of days, independently of the moves between stages.
   */
  said?: [
    daysAgo: number,
    tipo: 'nota' | 'llamada' | 'email_saliente' | 'reunion' | 'propuesta_enviada',
    words: string,
  ][]
}

/**
 * The cast hides that nothing may be found. The list below reads the name at once, so renaming
 * this customer would already fail on import.
 */
const llagar = customers.find(({ nombre }) => nombre === 'Sidrería El Llagar') as (typeof customers)[number]

/**
 * Names must be unique, because the id of a deal is made from its name.
 */
const deals: Deal[] = [
  {
    name: 'Bar Los Arcos',
    stage: 'Nuevo',
    days: 0,
    known: 0,
    value: 39,
    plan: 'Básico',
    contact: ['Joaquín Arcos', 'joaquin@bar-los-arcos.test', '+34 600 000 501'],
    source: 'inbound',
  },
  { name: 'Panadería La Espiga', stage: 'Nuevo', days: 3, known: 3, value: 39, source: 'evento' },
  {
    name: 'Grupo Hostelero Costa de la Luz y Sierra de Cádiz',
    stage: 'Contactado',
    days: 9,
    known: 12,
    value: 560,
    plan: 'A medida',
    contact: ['María del Carmen Domínguez Rivero', 'direccion@costa-y-sierra.test', '+34 600 000 503'],
    source: 'recomendacion',
    notes: 'Cuatro locales, todos con caja de otro fabricante.\nQuieren empezar por el de Conil.',
    said: [[9, 'llamada', 'Prefieren que los llamemos por la mañana.']],
  },
  {
    name: 'Taquería Órale',
    stage: 'Contactado',
    days: 1,
    known: 5,
    value: 79,
    plan: 'Profesional',
    contact: ['Lupita Reyes', 'lupita@orale.test', '+34 600 000 504'],
    source: 'outbound',
    said: [[1, 'email_saliente', 'Le he mandado el enlace de la demo.']],
  },
  {
    name: 'Restaurante Casa Lola',
    stage: 'Demo',
    days: 2,
    known: 10,
    value: 79,
    plan: 'Profesional',
    contact: ['Lola Pineda', 'lola@casa-lola.test', '+34 600 000 505'],
    source: 'inbound',
    closes: 20,
    said: [[2, 'reunion', 'Demo con ella y su jefe de sala: les gusta el comandero.']],
  },
  {
    name: 'Cafetería Universidad',
    stage: 'Demo',
    days: 16,
    known: 31,
    value: 39,
    plan: 'Básico',
    contact: ['Óscar Luna', 'oscar@cafeteria-uni.test', '+34 600 000 506'],
    source: 'outbound',
    said: [[16, 'llamada', 'Están de exámenes, que llamemos después.']],
  },
  {
    name: 'Parrilla El Gaucho',
    stage: 'Propuesta',
    days: 4,
    known: 24,
    value: 79,
    plan: 'Profesional',
    contact: ['Martín Sosa', 'martin@el-gaucho.test', '+34 600 000 507'],
    source: 'recomendacion',
    closes: 10,
    said: [
      [12, 'reunion', 'Visita al local: dos barras y terraza.'],
      [4, 'propuesta_enviada', 'Plan Profesional, pago anual.'],
    ],
  },
  {
    name: 'Hotel Mirador del Valle',
    stage: 'Negociación',
    days: 8,
    known: 45,
    value: 240,
    plan: 'A medida',
    contact: ['Beatriz Soler', 'compras@mirador-del-valle.test', '+34 600 000 508'],
    source: 'evento',
    closes: 5,
    notes: 'Piden factura mensual única para restaurante y cafetería.',
    said: [
      [20, 'propuesta_enviada', '240 € al mes por los dos puntos de venta.'],
      [8, 'llamada', 'Quiere 2 semanas para decidir.'],
    ],
  },
  {
    name: llagar.nombre,
    stage: 'Ganado',
    days: 150,
    known: 170,
    value: 39,
    plan: 'Básico',
    contact: ['Covadonga Nieto', emailOf(llagar), '+34 600 000 306'],
    source: 'recomendacion',
    said: [[155, 'reunion', 'Firman esta semana.']],
  },
  {
    name: 'Bodegón Alejandro',
    stage: 'Perdido',
    days: 12,
    known: 40,
    value: 79,
    plan: 'Profesional',
    contact: ['Alejandro Ruiz', 'alejandro@bodegon.test', '+34 600 000 510'],
    source: 'outbound',
    said: [[12, 'llamada', 'Se quedan un año más con su proveedor. Volver a llamar en otoño.']],
  },
]

const titles = {
  nota: 'Nota interna',
  llamada: 'Llamada registrada',
  email_saliente: 'Email enviado',
  reunion: 'Reunión registrada',
  propuesta_enviada: 'Propuesta enviada',
}

/** In the hours of an office; what is of today has just happened. */
const daysAgo = (days: number) => {
  // Moves between stages fall on fractions of a day, so the day is rounded; anything under half a
  // day counts as today.
  const whole = Math.round(days)
  // The number of days also sets the time, from 10:00 to just before 17:00, so that entries
  // differ: 9 days give 873, a remainder of 33, and 10:33. A negative number lies ahead. Its
  // remainder is negative too, which leads back to little after 3:00 at the earliest, still the
  // same date in UTC, so a closing date can be cut from it.
  return whole ? dayBefore(Date.now(), whole).at(10 * 60 + ((days * 97) % 420)) : new Date().toISOString()
}

const dealId = (name: string) => idOf('deal', name)
/**
 * Lets other code refer to these deals without asking the database.
 */
export const dealIds = deals.map(({ name }) => dealId(name))

export async function addDeals(query: Query) {
  // The stages are in the database already, and their ids are found by name. A name that is
  // missing there would leave the deal without a stage_id.
  const known = await query<{ id: string; nombre: string }>('select id, nombre from public.crm_stages')
  await add(
    query,
    'crm_deals',
    deals.map(({ name, stage, days, known: since, value, plan, contact, source, notes, closes }) => ({
      id: dealId(name),
      stage_id: known.find(({ nombre }) => nombre === stage)?.id,
      nombre_cuenta: name,
      valor_mrr: value,
      plan_objetivo: plan ?? null,
      contacto_nombre: contact?.[0] ?? null,
      contacto_email: contact?.[1] ?? null,
      contacto_telefono: contact?.[2] ?? null,
      origen: source ?? null,
      notas: notes ?? null,
      fecha_cierre_estimada: closes ? daysAgo(-closes).slice(0, 10) : null,
      creado_el: daysAgo(since),
      en_etapa_desde: daysAgo(days),
    })),
  )
  // After the deals, since each event names its deal.
  await add(query, 'crm_deal_eventos', deals.flatMap(historyOf))
}

/** The deal's way through the stages, one by one; a lost deal was lost in the third. */
function historyOf({ name, stage, days, known, said = [] }: Deal) {
  // A deal in "Demo" has passed Nuevo, Contactado and Demo; a lost one has these three and then
  // Perdido.
  const way =
    stage === 'Perdido' ? [...stages.slice(0, 3), stage] : stages.slice(0, stages.indexOf(stage) + 1)
  // Spreads the moves evenly between creation and the current stage: known for 24 days and 4 in
  // "Propuesta", a deal moved about 17.3, 10.7 and 4 days ago. The last one thus agrees with
  // en_etapa_desde. Since the first stage is cut off, way[place] is the stage before. A new deal
  // has no moves, so nothing is divided by zero.
  const moves = way.slice(1).map((to, place) => ({
    deal_id: dealId(name),
    tipo: to === 'Ganado' ? 'ganado' : to === 'Perdido' ? 'perdido' : 'cambio_stage',
    titulo: to === 'Ganado' ? 'Deal ganado' : to === 'Perdido' ? 'Deal perdido' : 'Cambio de etapa',
    detalle: `${way[place]} → ${to}`,
    ocurrido_el: daysAgo(known - ((known - days) * (place + 1)) / (way.length - 1)),
  }))
  // Not sorted by time: what was said can lie between two moves, and only ocurrido_el tells the
  // order.
  return [
    {
      deal_id: dealId(name),
      tipo: 'creado',
      titulo: 'Deal creado',
      detalle: null,
      ocurrido_el: daysAgo(known),
    },
    ...moves,
    ...said.map(([ago, tipo, detalle]) => ({
      deal_id: dealId(name),
      tipo,
      titulo: titles[tipo],
      detalle,
      ocurrido_el: daysAgo(ago),
    })),
  ]
}
