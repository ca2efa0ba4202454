/** Deals on their way: a new installation has a pipeline, and each move is told in the deal's history. */
import { beforeAll, expect, test } from 'vitest'
import { figuresOf } from '../../../domain/deals.ts'
import type { Functions } from '../../../domain/rows.ts'
import { account, callFunction } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService({ settings: { OPERATORS: 'operadora@zantivo.test' } })

let operator: Caller
beforeAll(async () => {
  operator = await account(db, 'operadora@zantivo.test')
})

/**
 * Every call is made as the operator; the types of arguments and answer follow from the name.
 */
const call = <Name extends keyof Functions>(name: Name, given: Functions[Name]['args']) =>
  callFunction<Functions[Name]['answer']>(db, operator, name, given)

test('a deal begins in the first stage, goes on by moves alone, and counts until it is lost', async () => {
  // No test has made this pipeline: it is the one that the installation brings along.
  const [{ id: pipeline }] = await sql<{ id: string }>('select id::text from crm_pipelines order by orden')
  const board = async () => (await call('crm_get_pipeline', { p_pipeline_id: pipeline })).stages
  // The ids of the stages are kept from this first reading. The board itself is read again for
  // each check, as its deals change.
  const stages = await board()
  expect(stages.map(({ nombre }) => nombre)).toEqual([
    'Nuevo',
    'Contactado',
    'Demo',
    'Propuesta',
    'Negociación',
    'Ganado',
    'Perdido',
  ])
  // An unknown name gives null rather than an error, so a misspelt stage shows only in the answer
  // to the move.
  const stage = (wanted: string) => stages.find(({ nombre }) => nombre === wanted)?.id ?? null

  const create = (p_nombre_cuenta: string, p_valor_mrr: number) =>
    call('crm_create_deal', { p_pipeline_id: pipeline, p_nombre_cuenta, p_valor_mrr })
  const [first, second] = [await create('Casa Paca', 1000), await create('Bar Pepe', 500)]
  const move = (p_deal_id: string, to: string) =>
    call('crm_move_deal', { p_deal_id, p_new_stage_id: stage(to) })
  expect(await move(first, 'Demo')).toEqual({ new_stage: 'Demo' })
  // A move to the stage where the deal already is gives the same answer, and must add nothing to
  // the history read below.
  expect(await move(first, 'Demo')).toEqual({ new_stage: 'Demo' })
  // Only the first deal is put back by seven days, so exactly one counts as stale.
  await sql(
    `update crm_deals set en_etapa_desde = now() - interval '7 days' where id = $1::text::uuid`,
    first,
  )
  // Both are open, 1000 + 500. The forecast weighs them by their stages and therefore stays under
  // the total.
  expect(figuresOf(await board())).toEqual({ total: 1500, open: 2, forecast: 450, stale: 1 })

  await move(first, 'Perdido')
  await move(second, 'Ganado')
  await sql(`update crm_deals set en_etapa_desde = now() - interval '7 days'`)
  // The lost deal has left every figure. The won one still counts, now with its full 500 in the
  // forecast.
  expect(figuresOf(await board())).toEqual({ total: 500, open: 1, forecast: 500, stale: 1 })
  // A loss cannot be written into the history by hand: only the move notes it, so history and
  // stage cannot disagree.
  await expect(
    call('crm_add_deal_event', { p_deal_id: second, p_tipo: 'perdido', p_titulo: 'Sin moverlo' }),
  ).rejects.toThrow('se anota solo')
  const told = await db.as(operator, query =>
    query('select tipo, detalle from crm_deal_eventos where deal_id = $1::text::uuid order by ocurrido_el', [
      first,
    ]),
  )
  // Three entries for one creation and three moves, as the repeated one left none. Losing has a
  // type of its own instead of being one more change of stage.
  expect(told).toEqual([
    { tipo: 'creado', detalle: null },
    { tipo: 'cambio_stage', detalle: 'Nuevo → Demo' },
    { tipo: 'perdido', detalle: 'Demo → Perdido' },
  ])
})

test('a deal stays in its pipeline, and one that is gone is told', async () => {
  // Sorted by name, 'Bares' comes first. From it the test takes the whole row, and from 'Cadenas'
  // only the stage, which is thus the wrong one for any deal of 'Bares'.
  const [bars, { stage }] = await sql<{ stage: string; pipeline: string }>(
    `with p as (insert into crm_pipelines (nombre, orden) values ('Bares', 2), ('Cadenas', 3) returning id, nombre)
     insert into crm_stages (pipeline_id, nombre) select id, 'Nuevo' from p order by nombre
     returning id::text as stage, pipeline_id::text as pipeline`,
  )
  const deal = await call('crm_create_deal', { p_pipeline_id: bars.pipeline, p_nombre_cuenta: 'Bar Pepe' })
  const move = (p_deal_id: string) => call('crm_move_deal', { p_deal_id, p_new_stage_id: stage })
  expect(await move(deal)).toEqual({ error: 'Esta etapa no es de su pipeline.' })
  // The id of a stage is a valid uuid that names no deal. Both cases come back as an answer with
  // an error text, not as an exception.
  expect(await move(stage)).toEqual({ error: 'Este deal ya no existe.' })
})
