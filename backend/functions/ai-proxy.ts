/** Passes the kitchen's questions about recipes, waste and prices on to the restaurant's AI model. */
import { trialRecipeHelp } from '../outside/ai-trial.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'

export default httpFunction('ai-proxy', async (asked, caller, { db, ai }) => {
  const { prompt, local_id = null, max_tokens, temperature = 0.3 } = asked
  // A null local_id makes the condition id = id, which lets through each restaurant where the
  // caller may act as kitchen. Two rows are enough to know that the choice is not clear, hence the
  // limit.
  const [restaurant, another] = await db.as(caller, query =>
    query<{ id: string }>(
      `select id::text from access.restaurants_as('Cocina') id where id = coalesce($1::text::uuid, id) limit 2`,
      [local_id],
    ),
  )
  if (!restaurant || another) throw new RequestError(403, '42501', 'No tienes permiso en este restaurante.')
  try {
    // The temperature becomes a percentage and is kept within 0 and 100: 0.3 gives 30, and 1.5
    // gives 100.
    const { text, isTrial } = await ai.ask({
      restaurant: restaurant.id,
      task: 'Ayudas a la cocina de un restaurante con sus recetas, mermas y precios. Contestas solo en la forma que se te pide.',
      talk: [{ role: 'user', text: prompt }],
      creativity: Math.min(100, Math.max(0, temperature * 100)),
      longest: max_tokens,
      trial: () => trialRecipeHelp(prompt),
    })
    return { text, prueba: isTrial }
  } catch (error) {
    // A reason that can be told, such as a missing key, goes back as an ordinary answer with its
    // message. Other failures are thrown on. The refusal for lack of permission stands before the
    // try and so stays an error.
    if (error instanceof RequestError) return { error: error.message }
    throw error
  }
})
