/** What the reps earn. The months lie in the past; the second argument of `settle` is the day on which somebody presses the button. */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { readPriceList } from '../../../domain/price-list.ts'
import { account, aRestaurant, callFunction } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

/**
 * A price of null is agreed with each sale and comes as `p_business_price`. Most sums below rest
 * on "Básico": 50 for a sale, 30 more for a year, and 3.99 a month at 10 %.
 */
const prices = [
  { nombre: 'Gratis', precio: 0 },
  { nombre: 'Básico', precio: 39.9, bonus: 50, bonus_anual: 30 },
  { nombre: 'Cadena', precio: null, bonus: 200 },
]
startService({ settings: { OPERATORS: 'operadora@zantivo.test', PRICE_LIST: JSON.stringify(prices) } })

let operator: Caller
beforeAll(async () => {
  operator = await account(db, 'operadora@zantivo.test')
})
// `amounts` lists every rep of a month, so the reps of an earlier test would turn up in the next.
beforeEach(() => sql('delete from comerciales'))

const asOperator = <Answer>(name: string, given: object) =>
  callFunction<Answer>(db, operator, `superadmin_${name}`, given)

/**
 * The address is made from the name, so a name can be used once per test. Months that ended before
 * `since` have no line for the rep.
 */
async function aRep(name: string, since = '2026-01-01') {
  const [{ id }] = await sql<{ id: string }>(
    `insert into comerciales (nombre, email, creado_el) values ($1, lower($1) || '@zantivo.test', $2::text::timestamptz) returning id::text`,
    name,
    since,
  )
  return id
}

/** What is done is dated to that day. */
async function on<Answer>(day: string, work: () => Promise<Answer>) {
  // The work runs in the present and is stamped with the real time; the dates are moved
  // afterwards.
  const answer = await work()
  const dated = {
    comercial_ventas: ['fecha_venta', 'anual_desde'],
    'private.ended_sales': ['ended_at'],
    'private.past_terms': ['hasta'],
    'private.past_targets': ['hasta'],
    'private.past_subscriptions': ['hasta'],
    'private.past_prices': ['hasta'],
  }
  // What was stamped within the last hour is taken for what the work has just done, and rows moved
  // to past days before are left alone. So two calls must not overlap, and anything done outside
  // `on` is dated too if another `on` follows within the hour.
  for (const [table, columns] of Object.entries(dated))
    for (const column of columns)
      await sql(
        `update ${table} set ${column} = $1::text::timestamptz where ${column} > now() - interval '1 hour'`,
        `${day} 12:00+01`,
      )
  return answer
}

/** A restaurant sold on a day. */
const sold = (rep: string, day: string, terms: Parameters<typeof assign>[2] = {}) =>
  on(day, async () => {
    const restaurant = await aRestaurant(db)
    await assign(restaurant, rep, terms)
    return restaurant
  })

const assign = (
  restaurant: string,
  rep: string,
  { plan = 'Básico', periodo = 'mensual', price = null as number | null } = {},
) =>
  asOperator('assign_venta', {
    p_local_id: restaurant,
    p_comercial_id: rep,
    p_plan: plan,
    p_periodo: periodo,
    p_business_price: price,
  })

const unassign = (restaurant: string) => asOperator('unassign_venta', { p_local_id: restaurant })

/** The service starts with another price of "Básico". */
const listAt = (precio: number) =>
  sql(
    'select private.keep_price_list($1::text::jsonb)',
    JSON.stringify(
      readPriceList(
        JSON.stringify(prices.map(plan => (plan.nombre === 'Básico' ? { ...plan, precio } : plan))),
      ),
    ),
  )

const settle = (month: string, today: string) =>
  sql('select private.settle($1, $2::text::timestamptz)', month, today)

/** "Berta Bronce 2: 100 + 30 + 7.98 + 0 + 0 = 137.98 pendiente" */
const amounts = async (month: string) =>
  (
    await sql<{ line: string }>(
      `select format('%s %s %s: %s + %s + %s + %s + %s = %s %s', c.nombre, nivel, ventas_mes, bonus::float, bonus_anual::float,
         recurrente::float, setups::float, premio::float, total::float, estado) as line
       from comercial_liquidaciones l join comerciales c on c.id = comercial_id where mes = $1 order by c.nombre`,
      month,
    )
  ).map(({ line }) => line)

test('three months: new sales, a higher level, another price, another rep, a restaurant that left', async () => {
  const [ana, berta] = [await aRep('Ana'), await aRep('Berta', '2026-02-10')]
  // Sold on the last day of January, it still brings the whole month's share.
  const first = await sold(ana, '2026-01-31')
  await sold(ana, '2026-01-10', { periodo: 'anual' })
  const chain = await sold(ana, '2026-01-12', { plan: 'Cadena', price: 333.33 })
  // The bonuses are 50 + 50 + 200 = 300, with 30 more for the year. Berta began in February and
  // has no line here.
  await settle('2026-01', '2026-02-01')
  // 10 % of 39.90 and 333.33; who paid for a year brings nothing monthly
  const january = ['Ana Bronce 3: 300 + 30 + 37.32 + 0 + 0 = 367.32 pendiente']
  expect(await amounts('2026-01')).toEqual(january)

  for (let sale = 0; sale < 9; sale++) await sold(ana, '2026-02-11')
  // Ana keeps the yearly one, the chain and the nine new ones. That makes eleven, just enough for
  // the next level.
  await on('2026-02-15', () => assign(first, berta))
  const gone = await sold(berta, '2026-02-16')
  await on('2026-02-20', () => unassign(gone))
  await settle('2026-02', '2026-03-02')
  const february = [
    // eleven pay: 15 % of nine at 39.90 and one at 333.33
    'Ana Plata 9: 450 + 0 + 103.86 + 0 + 0 = 553.86 pendiente',
    // the bonus of the restaurant that Ana had brought is not earned again; of the one that left it stays
    'Berta Bronce 1: 50 + 0 + 3.99 + 0 + 0 = 53.99 pendiente',
  ]
  // The share is rounded once, at the end: 9 × 5.985 + 49.9995 = 103.8645, so 103.86. Rounding
  // each restaurant first would give 103.91.
  expect(await amounts('2026-02')).toEqual(february)

  // The new price counts for the whole of March: nine at 5 make 45. The chain fails within the
  // month and brings nothing, which leaves Ana ten that pay and puts her back to Bronce.
  await on('2026-03-10', () => listAt(50))
  await on('2026-03-20', () =>
    sql(`update locales set subscription_status = 'past_due' where id = $1::text::uuid`, chain),
  )
  // this card fails when the month is over, and the list changes once more
  await sql(`update locales set subscription_status = 'past_due' where id = $1::text::uuid`, first)
  await listAt(70)
  await settle('2026-03', '2026-04-01')
  expect(await amounts('2026-03')).toEqual([
    'Ana Bronce 0: 0 + 0 + 45 + 0 + 0 = 45 pendiente',
    'Berta Bronce 0: 0 + 0 + 5 + 0 + 0 = 5 pendiente',
  ])
  // Settling a finished month again must not work it out with the prices and reps of today.
  await settle('2026-01', '2026-04-01')
  await settle('2026-02', '2026-04-01')
  expect([await amounts('2026-01'), await amounts('2026-02')]).toEqual([january, february])
  // The price list is shared by all tests and is not reset before each, so the old price and an
  // empty history have to be put back here.
  await listAt(39.9)
  await sql('delete from private.past_prices')
})

test('what is agreed later leaves the months before as they were, however late they are settled', async () => {
  const ana = await aRep('Ana', '2025-01-01')
  const target = (day: string, p_ventas: number) =>
    on(day, () => asOperator('set_objetivo_anual', { p_comercial_id: ana, p_ventas, p_premio: 500 }))
  // Two sales in October reach this target, and the prize of 500 belongs to that month. Raising it
  // to 9 in November must not take it back.
  await target('2025-09-20', 2)
  const bar = await sold(ana, '2025-10-10')
  const chain = await sold(ana, '2025-10-12', { plan: 'Cadena', price: 100 })
  await target('2025-11-01', 9)
  // From here on this restaurant pays by the year: 30 once in November, and nothing monthly in
  // November or December.
  await on('2025-11-02', () => assign(bar, ana, { periodo: 'anual' }))
  await on('2025-11-03', () => assign(chain, ana, { plan: 'Cadena', price: 200 }))
  // The chain brings 10 % of 100 in October, of 200 in November and of 39.90 in December, always
  // by the terms with which the month ended.
  await on('2025-12-04', () => assign(chain, ana))
  // Both changes fall on the first day after December and must not touch it.
  await on('2026-01-01', () => assign(bar, ana))
  await on('2026-01-01', () => unassign(chain))
  // Settled out of order on purpose: no month may depend on another having been settled before.
  for (const month of ['2025-12', '2025-10', '2025-11']) await settle(month, '2026-01-02')
  expect([await amounts('2025-10'), await amounts('2025-11'), await amounts('2025-12')]).toEqual([
    ['Ana Bronce 2: 250 + 0 + 13.99 + 0 + 500 = 763.99 pendiente'],
    // the year was taken later than the service, and brings its bonus then
    ['Ana Bronce 0: 0 + 30 + 20 + 0 + 0 = 50 pendiente'],
    ['Ana Bronce 0: 0 + 0 + 3.99 + 0 + 0 = 3.99 pendiente'],
  ])
})

test('a sale that was recorded by mistake and taken back on the same day was none', async () => {
  const [ana, berta] = [await aRep('Ana'), await aRep('Berta')]
  const restaurant = await aRestaurant(db)
  const plan = async () =>
    (await sql('select plan_suscripcion from locales where id = $1::text::uuid', restaurant))[0]
  // With a target of one sale, a single sale counted by mistake would already show as a prize of
  // 500.
  await asOperator('set_objetivo_anual', { p_comercial_id: berta, p_ventas: 1, p_premio: 500 })
  await assign(restaurant, berta, { plan: 'Cadena', price: 100 })
  await unassign(restaurant)
  expect(await plan()).toEqual({ plan_suscripcion: null })
  await on('2026-06-10', () => assign(restaurant, ana))
  // given to another one by mistake, it is still the one that Ana has brought
  await assign(restaurant, berta, { plan: 'Cadena', price: 100 })
  // Taking back the mistaken sale returns the restaurant to the plan it had with Ana.
  await unassign(restaurant)
  expect(await plan()).toEqual({ plan_suscripcion: 'Básico' })
  const [{ month }] = await sql<{ month: string }>('select private.month_of(now()) as month')
  // With a day this far ahead the current month counts as over too, whenever the test runs.
  for (const one of ['2026-06', month]) await settle(one, '2099-01-01')
  expect([await amounts('2026-06'), await amounts(month)]).toEqual([
    [
      'Ana Bronce 1: 50 + 0 + 3.99 + 0 + 0 = 53.99 pendiente',
      'Berta Bronce 0: 0 + 0 + 0 + 0 + 0 = 0 pendiente',
    ],
    ['Ana', 'Berta'].map(name => `${name} Bronce 0: 0 + 0 + 0 + 0 + 0 = 0 pendiente`),
  ])
})

test('a month follows what happens while it runs, and is fixed by the first press after its end', async () => {
  const ana = await aRep('Ana')
  // A press during the month only gives a preview in the state `en_curso`, which later presses
  // work out anew.
  await settle('2026-05', '2026-05-10')
  expect(await amounts('2026-05')).toEqual(['Ana Bronce 0: 0 + 0 + 0 + 0 + 0 = 0 en_curso'])
  await sold(ana, '2026-05-20')
  // One day after the end of May, so the first press after it must count one sale and not two.
  await sold(ana, '2026-06-01')
  await settle('2026-05', '2026-06-03')
  const may = ['Ana Bronce 1: 50 + 0 + 3.99 + 0 + 0 = 53.99 pendiente']
  expect(await amounts('2026-05')).toEqual(may)
  // Eva's start lies before May, so working the month out again would give her a line.
  await aRep('Eva')
  await settle('2026-05', '2026-06-04')
  expect(await amounts('2026-05')).toEqual(may)
  await expect(settle('2026-07', '2026-06-30')).rejects.toThrow('todavía no ha empezado')
  await expect(asOperator('generate_liquidacion', { p_mes: 'mayo' })).rejects.toThrow('Elige un mes')
})

test('a rep chosen by mistake is changed with the bonus, but not once it has been settled', async () => {
  const [ana, berta] = [await aRep('Ana'), await aRep('Berta')]
  const restaurant = await aRestaurant(db)
  const [{ month }] = await sql<{ month: string }>('select private.month_of(now()) as month')
  const bonuses = async () => {
    // Settling with a day far ahead fixes the current month. The list has no month in it because
    // the test settles only this one.
    await settle(month, '2099-01-01')
    return (
      await sql<{ bonus: number }>(
        'select bonus::integer from comercial_liquidaciones l join comerciales c on c.id = comercial_id order by nombre',
      )
    ).map(({ bonus }) => bonus)
  }
  await assign(restaurant, berta)
  // Assigned anew before any settlement, the bonus moves along with the restaurant: 50 for Ana and
  // none for Berta.
  await assign(restaurant, ana)
  expect(await bonuses()).toEqual([50, 0])
  await assign(restaurant, berta)
  // The lines are removed so that the month is worked out again. That the bonus has been settled
  // for Ana must hold even without them.
  await sql('delete from comercial_liquidaciones')
  expect(await bonuses()).toEqual([50, 0])
})

test('months end at midnight where the service keeps its books', async () => {
  const ana = await aRep('Ana')
  const restaurant = await sold(ana, '2026-07-31')
  const at = (moment: string) =>
    sql(
      'update comercial_ventas set fecha_venta = $2::text::timestamptz where local_id = $1::text::uuid',
      restaurant,
      moment,
    )
  // 22:30 UTC is half past midnight on 1 August where the books are kept, two hours ahead in
  // summer. The sale does not belong to July.
  await at('2026-07-31 22:30Z')
  // 21:59 UTC is still one minute before that midnight, so July is running. At 22:00 it is over.
  await settle('2026-07', '2026-07-31 21:59Z')
  expect(await amounts('2026-07')).toEqual(['Ana Bronce 0: 0 + 0 + 0 + 0 + 0 = 0 en_curso'])
  await at('2026-07-31 21:30Z')
  await settle('2026-07', '2026-07-31 22:00Z')
  expect(await amounts('2026-07')).toEqual(['Ana Bronce 1: 50 + 0 + 3.99 + 0 + 0 = 53.99 pendiente'])
})

test('who leaves keeps what was earned once, and earns nothing monthly until the return', async () => {
  const ana = await aRep('Ana')
  await sold(ana, '2026-01-10')
  await asOperator('dar_baja_comercial', { p_comercial_id: ana })
  // The leave has just been recorded with the present time and is moved into January here. The
  // bonus of the 10th stays, but the month's share is lost.
  await sql(`update comerciales set fecha_baja = '2026-01-20'`)
  await settle('2026-01', '2026-02-01')
  expect(await amounts('2026-01')).toEqual(['Ana Bronce 1: 50 + 0 + 0 + 0 + 0 = 50 pendiente'])
  await asOperator('update_comercial', {
    p_id: ana,
    p_nombre: 'Ana',
    p_telefono: null,
    p_activo: true,
  })
  // Returning closes the leave in `private.past_leaves`, which now runs from 20 January to 10
  // April. February and March lie wholly within it and have no line, while April brings the full
  // share.
  await sql(`update private.past_leaves set hasta = '2026-04-10'`)
  for (const month of ['2026-02', '2026-03', '2026-04']) await settle(month, '2026-05-01')
  expect([await amounts('2026-02'), await amounts('2026-03'), await amounts('2026-04')]).toEqual([
    [],
    [],
    ['Ana Bronce 0: 0 + 0 + 3.99 + 0 + 0 = 3.99 pendiente'],
  ])
})

test('the prize of a year comes once, in the month that reaches the target', async () => {
  const ana = await aRep('Ana')
  const target = (day: string, p_ventas: number) =>
    on(day, () => asOperator('set_objetivo_anual', { p_comercial_id: ana, p_ventas, p_premio: 500 }))
  const prize = async (month: string, today: string) => {
    await settle(month, today)
    const [{ premio }] = await sql<{ premio: string }>(
      'select premio::text from comercial_liquidaciones where mes = $1',
      month,
    )
    return Number(premio)
  }
  // The first sale belongs to the year before and does not count. The third of 2026 is that of 11
  // February, so a target of 3 is reached in that month.
  for (const day of ['2025-12-30', '2026-01-10', '2026-02-10', '2026-02-11', '2026-03-10'])
    await sold(ana, day)
  await target('2025-12-01', 3)
  expect(await prize('2026-01', '2026-02-01')).toBe(0)
  // March is looked at before February has been settled
  expect(await prize('2026-03', '2026-03-11')).toBe(0)
  expect(await prize('2026-02', '2026-03-12')).toBe(500)
  await target('2026-03-12', 4)
  // The fourth sale of the year reaches the raised target as well, but the year's prize has been
  // given.
  expect(await prize('2026-03', '2026-04-01')).toBe(0)

  // the target comes down after the month in which it would have been reached
  await sql('delete from comercial_liquidaciones')
  await sql('delete from private.past_targets')
  await target('2025-12-01', 5)
  for (const month of ['2026-01', '2026-02', '2026-03']) expect(await prize(month, '2026-04-01')).toBe(0)
  await target('2026-04-10', 4)
  // April has no sale of its own, but four sales meet the lowered target there for the first time.
  expect(await prize('2026-04', '2026-05-01')).toBe(500)
  expect(await prize('2026-05', '2026-06-01')).toBe(0)
})

test('a set-up is paid in the month of its approval, and only what the rep has done', async () => {
  const ana = await aRep('Ana')
  const caller = await account(db, 'ana@zantivo.test')
  const restaurant = await aRestaurant(db)
  const job = { p_comercial_id: ana, p_local_id: restaurant, p_precio_cobrado: 0, p_pago_comercial: 99.99 }
  await asOperator('create_setup', job)
  // its answer was lost
  await asOperator('create_setup', job)
  const [{ id }, ...others] = await sql<{ id: string }>('select id::text from comercial_setups')
  expect(others).toEqual([])
  const approve = () => asOperator('approve_setup', { p_setup_id: id })
  // An approval needs a set-up that the rep has reported as done, and this one is still pending.
  await expect(approve()).rejects.toThrow('ya no espera aprobación')
  const done = { p_setup_id: id, p_comercial_id: ana }
  await callFunction(db, caller, 'comercial_mark_setup_completed', done)
  // Each step can be taken once: done, then approved, and after that neither approved nor rejected
  // again.
  await expect(callFunction(db, caller, 'comercial_mark_setup_completed', done)).rejects.toThrow('pendiente')
  await approve()
  await expect(approve()).rejects.toThrow('ya no espera aprobación')
  await expect(asOperator('reject_setup', { p_setup_id: id })).rejects.toThrow('ya no espera aprobación')
  // The month of the approval decides, so the 99.99 appear in March and not in February.
  await sql(`update comercial_setups set fecha_aprobado = '2026-03-05'`)
  for (const month of ['2026-02', '2026-03']) await settle(month, '2026-04-01')
  expect([await amounts('2026-02'), await amounts('2026-03')]).toEqual([
    ['Ana Bronce 0: 0 + 0 + 0 + 0 + 0 = 0 pendiente'],
    ['Ana Bronce 0: 0 + 0 + 0 + 99.99 + 0 = 99.99 pendiente'],
  ])
})

test('a settlement is paid once, when its month is over, and then stays as it is', async () => {
  const ana = await aRep('Ana')
  await sold(ana, '2026-01-10')
  const pay = async () => {
    // Takes the first row without asking for a month, which works because only one settlement
    // exists in this test.
    const [{ id }] = await sql<{ id: string }>('select id::text from comercial_liquidaciones')
    await asOperator('mark_liquidacion_paid', { p_liquidacion_id: id })
  }
  // The last day still belongs to the month, so the settlement is not final and cannot be paid.
  await settle('2026-01', '2026-01-31')
  await expect(pay()).rejects.toThrow('cuando ha terminado')
  // two operators settle at once, and both pay
  await Promise.all([1, 2].map(() => asOperator('generate_liquidacion', { p_mes: '2026-01' })))
  const outcomes = await Promise.allSettled([pay(), pay()])
  // Sorted because either of the two may win; what matters is that exactly one pays.
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  await settle('2026-01', '2026-02-02')
  // A later press must not turn a paid settlement back into one that is due.
  expect(await amounts('2026-01')).toEqual(['Ana Bronce 1: 50 + 0 + 3.99 + 0 + 0 = 53.99 pagado'])
})

test('the panel shows what the settlement of the month will be, and how far the next level is', async () => {
  const ana = await aRep('Ana')
  const caller = await account(db, 'panel@zantivo.test')
  // The caller's account has this address, and with it the rep can open the panel.
  await sql(`update comerciales set email = 'panel@zantivo.test'`)
  const figures = () => callFunction(db, caller, 'comercial_resumen', { p_comercial_id: ana })
  // Without a restaurant the first level itself is still ahead, one sale away.
  expect(await figures()).toMatchObject({
    ventas: 0,
    nivel: 'Bronce',
    siguiente: 'Bronce',
    faltan: 1,
    avance: 0,
  })
  const restaurants: string[] = []
  for (let sale = 0; sale < 11; sale++) restaurants.push(await sold(ana, '2026-01-10'))
  // given to another one by mistake, it comes back with the bonus that it has brought
  await assign(restaurants[1], await aRep('Berta'))
  await assign(restaurants[1], ana)
  await sql(`update locales set subscription_status = 'past_due' where id = $1::text::uuid`, restaurants[0])
  // One of the eleven does not pay, so ten count for the level and bring 10 × 3.99 = 39.9. One
  // more is needed for the eleven of the next level.
  expect(await figures()).toEqual({
    ventas: 11,
    activos: 10,
    nivel: 'Bronce',
    porcentaje: 10,
    siguiente: 'Plata',
    siguiente_porcentaje: 15,
    faltan: 1,
    avance: 100,
    recurrente: 39.9,
    bonus: 550,
  })
  const [{ month }] = await sql<{ month: string }>('select private.month_of(now()) as month')
  await asOperator('generate_liquidacion', { p_mes: month })
  // The sales were made in January, so this month has no bonus, only the share that the panel has
  // announced.
  expect((await amounts(month))[0]).toContain('0 + 0 + 39.9 + 0 + 0 = 39.9 en_curso')

  // on leave from today on: the month pays what was earned once, whether it has been generated before or not
  await assign(await aRestaurant(db), ana)
  await asOperator('dar_baja_comercial', { p_comercial_id: ana })
  const months = () => callFunction(db, caller, 'comercial_get_liquidaciones', { p_comercial_id: ana })
  const due = { mes: month, total_bonus: 50, total_recurrente: 0, total: 50, estado: 'en_curso' }
  expect(await months()).toMatchObject(due)
  // With the stored line gone the same figures must come out, so what the rep sees does not depend
  // on an operator having pressed the button.
  await sql('delete from comercial_liquidaciones')
  expect(await months()).toMatchObject(due)
})
