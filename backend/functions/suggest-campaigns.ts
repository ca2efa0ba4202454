/** Asks the restaurant's AI model for three campaigns that suit its customers. It gets figures, and nobody's data. */
import { notUnderstood, objectsIn } from '../outside/ai.ts'
import { trialSuggestions } from '../outside/ai-trial.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustWorkFor } from '../server/must-work-for.ts'

/**
 * The one row that `figuresOf` yields. `segmentos` has a key only for segments with somebody in
 * them, which is why `taskFor` falls back to 0.
 */
interface Figures {
  nombre: string
  clientes: number
  segmentos: Record<string, number>
  sin_delivery: number
  sin_takeaway: number
  campanas: string[]
}

export default httpFunction('suggest-campaigns', async ({ local_id }, caller, { db, ai }) => {
  // Has to come before the query: that one runs with all rights and takes whatever `local_id` was
  // sent.
  await mustWorkFor(db, caller, local_id, 'Manager')
  const [figures] = await db.withAllRights(query => query<Figures>(figuresOf, [local_id]))
  const { text } = await ai.ask({
    restaurant: local_id,
    title: 'Zantivo AI Suggestions',
    task: taskFor(figures),
    talk: [{ role: 'user', text: 'Sugiere las tres campañas.' }],
    creativity: 70,
    longest: 1500,
    trial: () => trialSuggestions(figures),
  })
  // The model is asked for three, but its text may hold more objects; six are the most that go
  // out. A text without any object is an error and not an empty list.
  const sugerencias = objectsIn(text).slice(0, 6)
  if (!sugerencias.length) throw notUnderstood()
  return { clientes: figures.clientes, sugerencias }
})

/**
 * The left join keeps a restaurant without customers as a row, with `clientes` 0. Who has never
 * ordered by a channel counts as '-infinity' and so among those who have not used it for 14 days.
 * At most 50 names of campaigns are read, which keeps the prompt short.
 */
const figuresOf = `
  select l.nombre, count(k.id)::int as clientes,
    (select coalesce(jsonb_object_agg(segmento, members), '{}')
      from (select segmento, count(*) as members from private.club_segments(l.id) group by 1) s) as segmentos,
    (count(k.id) filter (where coalesce(ultima_delivery, '-infinity') < now() - interval '14 days'))::int as sin_delivery,
    (count(k.id) filter (where coalesce(ultima_takeaway, '-infinity') < now() - interval '14 days'))::int as sin_takeaway,
    to_jsonb(array(select c.nombre from public.campanas c where c.local_id = l.id limit 50)) as campanas
  from public.locales l left join public.clientes k on k.local_id = l.id where l.id = $1::text::uuid group by l.id`

/**
 * Without campaigns the joined names are an empty string, and the prompt says 'ninguna'.
 */
const taskFor = ({ nombre, clientes, segmentos, sin_delivery, sin_takeaway, campanas }: Figures) =>
  `Eres experto en marketing para restaurantes. Analiza los datos del restaurante "${nombre}" y sugiere 3 campañas de email concretas.

Datos:
- Clientes: ${clientes}
- VIP: ${segmentos.vip ?? 0}, frecuentes: ${segmentos.frecuente ?? 0}, ocasionales: ${segmentos.ocasional ?? 0}, inactivos: ${segmentos.inactivo ?? 0}
- Sin pedir a domicilio desde hace 14 días o más: ${sin_delivery}
- Sin pedir para llevar desde hace 14 días o más: ${sin_takeaway}
- Campañas que ya existen: ${campanas.join(', ') || 'ninguna'}

Contesta solo con JSON estricto, sin markdown ni comillas invertidas: una lista de objetos con
"emoji", "titulo", "descripcion" (por qué esta campaña y qué se espera de ella), "prioridad" ("alta|media|baja"), "clientes_afectados" (número), "tipo" ("automatica|manual"), "trigger_tipo" ("inactividad_general|sin_delivery|sin_takeaway|null"), "trigger_dias" (número o null), "audiencia" (lista de "vip", "frecuente", "ocasional", "inactivo"), "asunto_sugerido".`
