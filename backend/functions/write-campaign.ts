/** Has a mail to customers written by the restaurant's AI model: its subject, and the message without head and foot. */
import type { BodyOf } from '../../domain/http-functions/index.ts'
import { trialCampaign } from '../outside/ai-trial.ts'
import { cleanMarkup } from '../outside/clean-markup.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'

interface Restaurant {
  nombre: string
  logo_url: string | null
  direccion: string | null
  telefono: string | null
  simbolo: string
}

export default httpFunction('write-campaign', async (wish, caller, { db, ai }) => {
  // The query runs with the caller's own rights and looks only among the restaurants that
  // `access.managed()` gives. One that does not exist and one that the caller does not manage both
  // come back as no row, and get the same 403. `nullif` turns an empty text into null, so that
  // `coalesce` goes on to the next source.
  const [restaurant] = await db.as(caller, query =>
    query<Restaurant>(
      `select nombre, logo_url, coalesce(nullif(datos_fiscales ->> 'direccion', ''), datos_fiscales ->> 'ciudad') as direccion,
         coalesce(nullif(datos_fiscales ->> 'telefono', ''), config_servicio ->> 'telefono') as telefono,
         coalesce(nullif(config_fiscal ->> 'moneda_simbolo', ''), '€') as simbolo
       from public.locales where id = $1::text::uuid and id in (select access.managed())`,
      [wish.local_id],
    ),
  )
  if (!restaurant) throw new RequestError(403, '42501', 'No tienes permiso en este restaurante.')
  // Trimmed before it is cut, so that leading blanks use up none of the 4000 characters. A request
  // of blanks alone ends here, before the model is asked.
  const request = wish.peticion.trim().slice(0, 4000)
  if (!request) throw new RequestError(400, 'no_request', 'Describe qué quieres que diga el email.')
  // The wish goes to the model as the user's turn; `taskFor` puts only the fixed rules, the
  // restaurant's data and the offers into the task.
  const { text } = await ai.ask({
    restaurant: wish.local_id,
    title: wish.campana === undefined ? 'Zantivo Mailing AI' : 'Zantivo Campaign AI',
    task: taskFor({ ...wish, peticion: request }, restaurant),
    talk: [{ role: 'user', text: request }],
    creativity: 70,
    longest: 2500,
    trial: () => trialCampaign(request, Boolean(wish.descuento), wish.regalo),
  })
  return read(text, restaurant.logo_url)
})

/** The first line that names a subject is none of the message, and neither are the marks that models put around code. */
export function read(answer: string, logo: string | null) {
  // With the `m` flag the subject may stand on any line, such as the second one after an opening
  // code mark. Only blanks and tabs are skipped after the colon: `\s` would run over the line's
  // end and take the first line of the message for an empty subject. No such line gives null, an
  // empty one gives ''.
  const asunto = answer.match(/^ASUNTO:[ \t]*(.*)$/m)?.[1].trim() ?? null
  // Without the `g` flag just the first subject line goes, the same one that was read above. A
  // later one stays in the message.
  const message = answer.replace(/^ASUNTO:.*$/m, '').replace(/```(html)?/g, '')
  // Without a logo no picture may count as one: an empty text is contained in every address, and
  // would take out all pictures.
  const isLogo = (image: string) => Boolean(logo) && image.toLowerCase().includes(String(logo).toLowerCase())
  // Pictures are looked at after the cleaning, so this works on the markup that is really
  // returned. The logo goes because the task tells the model that the system adds it.
  const html = cleanMarkup(message).replace(/<img[^>]*>/gi, image => (isLogo(image) ? '' : image))
  return { asunto, html: html.trim() }
}

/**
 * Parts without a value come out as null, undefined or empty, and the filter drops them before the
 * rest is joined. A discount of 10 with type `percent` reads "10%", with any other type "10€"
 * where the symbol is €. The codes in double braces must reach the message letter by letter, since
 * they are replaced for each customer later.
 */
function taskFor(
  { campana, descuento, regalo }: BodyOf<'write-campaign'>,
  { nombre, direccion, telefono, simbolo }: Restaurant,
) {
  const block = 'centrado, con borde discontinuo y letra monoespaciada grande'
  return [
    `Eres experto en email marketing para restaurantes. Escribe un email profesional en HTML para el restaurante "${nombre}".`,
    `Datos del restaurante: ${[nombre, direccion, telefono && `Tel. ${telefono}`].filter(Boolean).join(' · ')}`,
    campana && `La campaña se llama "${campana}".`,
    `Reglas:
- Saluda siempre con el texto literal {{nombre}}, que el sistema cambia por el nombre del cliente.
- No escribas huecos entre corchetes: usa los datos reales que tienes.
- No inventes platos, horarios ni servicios que no te hayan dado.
- Usa el tono que se te pida; si no, profesional y cercano.
- No pongas botones para reservar o pedir, ni el logo: los añade el sistema.`,
    descuento &&
      `Incluye exactamente {{codigo_descuento}} como código de descuento en un bloque destacado, ${block}. Es un descuento de ${descuento.value}${descuento.type === 'percent' ? '%' : simbolo}, válido ${descuento.days} días; el cliente lo enseña al pagar. El sistema lo cambia por un código único para cada cliente.`,
    regalo &&
      `Incluye exactamente {{codigo_regalo}} como código canjeable en un bloque muy visible, con fondo dorado, ${block}. Regala un plato: "${regalo}". Preséntalo con entusiasmo como un regalo exclusivo, que se enseña al camarero al pagar, válido 30 días. El sistema lo cambia por un código único para cada cliente.`,
    `Contesta así: en la primera línea "ASUNTO: [texto del asunto]", después solo el HTML del mensaje, sin elementos html, head ni body; estilos en línea en cada elemento; un contenedor centrado de 600 píxeles como mucho, letra sin serifas sobre blanco, párrafos cortos con interlineado 1.6.`,
  ]
    .filter(part => part)
    .join('\n\n')
}
