/** The pipelines of the service's own sales, and what is in the one that is shown. */
import type { Stage } from '../../../domain/deals.ts'
import type { Functions } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { showToast } from '../../shared/toast.ts'
import { plans } from '../sale-terms.ts'

export const board = {
  /** Null until they have been read. They are kept while the page lives. */
  pipelines: null as Functions['crm_list_pipelines']['answer'] | null,
  /** The id of the one that is shown. */
  pipeline: '',
  /** Null while another pipeline is on its way. */
  stages: null as Stage[] | null,
  failure: '',
}

export async function enterPipelineView() {
  plans.load()
  if (!board.pipelines?.length) {
    board.failure = ''
    const { data, error } = await backendClient.rpc('crm_list_pipelines')
    if (error) return fail(error)
    board.pipelines = data
    board.pipeline = data[0]?.id ?? ''
    redraw()
  }
  if (board.pipeline) await loadPipeline()
}

export function switchPipeline(id: string) {
  board.pipeline = id
  board.stages = null
  return loadPipeline()
}
publish({ enterPipelineView, switchPipeline })

export async function loadPipeline() {
  const wanted = board.pipeline
  board.failure = ''
  redraw()
  const { data, error } = await backendClient.rpc('crm_get_pipeline', { p_pipeline_id: wanted })
  // somebody has turned to another one meanwhile
  if (wanted !== board.pipeline) return
  if (error) return fail(error)
  board.stages = data.stages
  redraw()
}

function fail(error: { message: string }) {
  console.error('[pipeline]', error)
  board.failure = error.message
  redraw()
}

export const dealOf = (id: string) => board.stages?.flatMap(({ deals }) => deals).find(deal => deal.id === id)

export async function moveDeal(deal: string, stage: string) {
  const { data, error } = await backendClient.rpc('crm_move_deal', {
    p_deal_id: deal,
    p_new_stage_id: stage,
  })
  const refusal = error?.message ?? data?.error
  if (refusal) {
    console.error('[pipeline]', refusal)
    return showToast(`Error al mover: ${refusal}`, 'error')
  }
  showToast(`Movido a "${data?.new_stage ?? ''}" ✓`)
  await loadPipeline()
}
