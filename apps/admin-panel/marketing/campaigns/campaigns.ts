/** The restaurant's campaigns with their figures, and what is done to one from its card. */
import type { Campaign } from '../../../../domain/campaigns.ts'
import type { BodyOf } from '../../../../domain/http-functions/index.ts'
import type { Functions } from '../../../../domain/rows.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { idempotencyKey } from '../../../shared/idempotency-key.ts'
import { deleteRow, newList, once } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'

/**
 * Loads the restaurant's campaigns with their figures, and carries out what the cards ask for.
 * loadCampaigns is the centre: opening the view and the changes made from a card lead back to it,
 * and while mails are pending it has itself called again by a timer. Its results land in campaigns
 * and figures, from which the view is drawn.
 */
type Figures = Functions['cifras_campanas']['answer'][number]

export const campaigns = newList<Campaign>({
  read: () =>
    backendClient
      .from('campanas')
      .select()
      .eq('local_id', page.adminLocalId)
      .order('creado_el', { ascending: false }),
})

export const figures = {
  of: new Map<string, Figures>(),
  /** How many customers have left the restaurant's mails. */
  unsubscribed: 0,
}

/** A restaurant without campaigns gets some to begin with. */
export async function openCampaigns() {
  await loadCampaigns()
  // A failed read stops here as well: it does not tell whether the restaurant has campaigns, so
  // none may be added because of it.
  if (campaigns.failure || campaigns.rows?.length) return
  await backendClient.rpc('primeras_campanas', { p_local_id: page.adminLocalId })
  await loadCampaigns()
}

export async function loadCampaigns() {
  // The three reads run side by side. The first result is skipped because the list keeps its own
  // rows and failure.
  const [, counted, left] = await Promise.all([
    campaigns.load(),
    backendClient.rpc('cifras_campanas', { p_local_id: page.adminLocalId }),
    backendClient
      .from('clientes')
      .select('id', { count: 'exact', head: true })
      .eq('local_id', page.adminLocalId)
      .is('acepta_marketing', false)
      .not('baja_el', 'is', null),
  ])
  // A failed count leaves the earlier figures standing instead of turning them into zeros; the
  // same holds for the number below.
  if (counted.data) figures.of = new Map(counted.data.map(one => [one.campana_id, one]))
  if (!left.error) figures.unsubscribed = left.count ?? 0
  redraw()
  // Comes after the figures are stored, since they decide whether another round is needed.
  followSending()
}

let next: ReturnType<typeof setTimeout> | undefined

/** While mails are on their way, the figures go on. */
function followSending() {
  // Each load replaces the waiting timer, so a load after a click and one by the timer do not
  // start two chains.
  clearTimeout(next)
  const isSending = [...figures.of.values()].some(({ pendientes }) => pendientes)
  const isSeen = page.entry?.key === 'marketing' && page.tab === 'campanas'
  // Leaving the tab ends the chain at the next load, and so does the last pending mail; a later
  // loadCampaigns starts it again if needed.
  if (isSending && isSeen) next = setTimeout(loadCampaigns, 5000)
}

/** A share in whole percent. */
export const rate = (opened: number, sent: number) => (sent ? Math.round((opened / sent) * 100) : 0)

// ---------------------------------------------------------------- from its card

/** Starts from the state that its card shows: a colleague may have made something else of it. */
export const toggleCampaignState = ({ id, estado: shown, tipo }: Campaign, estado: string) =>
  once(id, async () => {
    const { error } = await backendClient
      .from('campanas')
      .update({ estado })
      .eq('id', id)
      .eq('estado', shown)
      .eq('tipo', tipo)
    if (error) return void showToast(`Error al cambiar estado: ${error.message}`, 'error', 8000)
    await loadCampaigns()
  })

/**
 * Saves the whole campaign again under a new id. The copy is a draft whatever the state of the
 * original, so that duplicating an active campaign does not make a second active one.
 */
export const duplicateCampaign = (campaign: Campaign) =>
  once(campaign.id, async () => {
    const { error } = await storeCampaign({
      ...campaign,
      id: idempotencyKey(),
      nombre: `${campaign.nombre} (copia)`,
      estado: 'borrador',
    })
    if (error) return void showToast(`Error al duplicar: ${error.message}`, 'error')
    await loadCampaigns()
  })

/**
 * The reload is handed to deleteRow, and the toast appears only if that reports success.
 */
export async function deleteCampaign({ id, nombre }: Campaign) {
  const question = `¿Eliminar la campaña "${nombre}"?\nTambién se borrarán los registros de envíos asociados.`
  if (await deleteRow('campanas', id, question, { load: loadCampaigns })) showToast('Campaña eliminada')
}

export const storeCampaign = (campaign: BodyOf<'save-campaign'>) =>
  backendClient.functions.invoke('save-campaign', campaign)
