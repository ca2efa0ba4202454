/*
 * Runs one fixed three-course menu through choosing, dealing, sending, resuming and the guests'
 * path, and compares short summaries of the results. Small helpers pick dishes by id and flatten
 * compositions, menus and order lines into strings and arrays. Since each step gives a new
 * composition, a result has to be assigned before the next step can build on it. The small numbers
 * handed to `startMenu` stand where a time would and end up in the menu ids, so two orders at one
 * table need different ones. Lines built from one composition are fed back to `findUnfinished`,
 * which ties sending and resuming together.
 */
import { describe, expect, test } from 'vitest'
import { sumMoney } from '../money.ts'
import { totalOf } from '../orders/prices.ts'
import { momentOf } from '../wall-clock.ts'
import {
  addDish,
  addOrSwapProduct,
  anotherMenu,
  type Composition,
  chooseFormat,
  chosenDessert,
  composeForGuest,
  customizePick,
  doubleCourse,
  findUnfinished,
  fullCourses,
  isLaterPart,
  isOffered,
  linesOfCourses,
  linesOfMenu,
  type MenuDish,
  markSent,
  menusFor,
  nextUnfilled,
  offersHalf,
  openCourses,
  pickDish,
  pickedIn,
  pickFromCourse,
  pickProduct,
  picksOf,
  pickVariant,
  priceSoFar,
  quotaOf,
  removeDish,
  resize,
  resumeMenu,
  type SetMenu,
  splitPick,
  startDessert,
  startedCourses,
  startMenu,
  surchargeOf,
  takeBackDish,
} from './index.ts'

/**
 * The id doubles as the free name, so no product is needed and the names in the expected results
 * are the dish ids.
 */
const dish = (id: string, suplemento = 0): MenuDish => ({ id, nombre_libre: id, suplemento })
/**
 * The courses are stored out of order, so results that come out as c1, c2, c3 show the sorting by
 * `orden`. Code that indexes `menu_pases` directly gets Segundos at 0 and Postre at 2. The
 * surcharge of 3 is found by the course's name, so renaming Primeros here would lose it.
 */
const menu: SetMenu = {
  id: 'day',
  nombre: 'Día',
  precio_base: 15,
  precio_medio_menu: 9,
  reglas_oro: [{ pase: 'Primeros', recargo: 3 }],
  menu_pases: [
    { id: 'c2', nombre: 'Segundos', orden: 2, menu_items: [dish('C'), dish('D', 2.5)] },
    { id: 'c1', nombre: 'Primeros', orden: 1, menu_items: [dish('A'), dish('B')] },
    { id: 'c3', nombre: 'Postre', orden: 3, incluido_en_medio_menu: false, menu_items: [dish('E')] },
  ],
}

/** Chooses dishes as in `c1: 'A A B'`. */
function choose(composition: Composition, dishes: Record<string, string>) {
  // Dishes are looked up across the whole menu, not in the course they are chosen for. An id that
  // is not there gives undefined behind the cast, and `pickDish` then throws.
  const all = menu.menu_pases.flatMap(course => course.menu_items ?? [])
  // The order of the names is the order of the taps, which later decides what menu gets which
  // dish. Taps on a full course are dropped without an error, so a string may name more dishes
  // than fit.
  for (const [course, names] of Object.entries(dishes))
    for (const name of names.split(' '))
      composition = addDish(composition, course, pickDish(all.find(one => one.id === name) as MenuDish))
  return composition
}
/**
 * Units of the same pick are counted together where it was first chosen: A, B, A reads 'A×2 B×1'.
 */
const picked = (composition: Composition, course: string) =>
  picksOf(composition, course)
    .map(pick => `${pick.id}×${pick.qty}`)
    .join(' ')
/**
 * One pair a menu: its dish names in the order dealt, and its price with surcharges and
 * supplements. Menus that got no dish do not appear.
 */
const dealt = (composition: Composition, courses = startedCourses(composition)) =>
  menusFor(composition, courses).map(one => [
    one.subItems.map(item => item.nombre).join(' '),
    one.precio_base,
  ])
/**
 * The text 'now' is enough here, because `linesOfMenu` copies the time into `creado_el` without
 * reading it.
 */
const sentLines = (composition: Composition) =>
  menusFor(composition, startedCourses(composition)).flatMap(one => linesOfMenu(one, 'now'))

describe('choosing', () => {
  test('a course takes as many dishes as there are menus, and keeps the first ones when it takes fewer', () => {
    // Three menus give room for three dishes, so the second B is refused.
    let three = choose(resize(startMenu(menu, 1), 3), { c1: 'A B A B' })
    expect(picked(three, 'c1')).toBe('A×2 B×1')
    // Units are kept from the front: the two of A fill the two places left, and B goes.
    three = resize(three, 2)
    expect(picked(three, 'c1')).toBe('A×2')
    // Two menus with the course doubled make 2 × 2 = 4 places. A×2 is there already, so two of the
    // three Bs fit.
    const doubled = choose(doubleCourse(three, 'c1', true), { c1: 'B B B' })
    expect([quotaOf(doubled, 'c1'), picked(doubled, 'c1')]).toEqual([4, 'A×2 B×2'])
    expect(picked(doubleCourse(doubled, 'c1', false), 'c1')).toBe('A×2')
    expect(resize(three, 0).size).toBe(1)
  })

  test('a half menu drops the courses that it does not have', () => {
    // The dessert is chosen while the menu is still whole, so the change of format has something
    // to drop.
    const half = chooseFormat(choose(startMenu(menu, 1), { c1: 'A', c3: 'E' }), true)
    expect(openCourses(half).map(course => course.id)).toEqual(['c1', 'c2'])
    expect(priceSoFar(half)).toBe(9)
    // Going back to a whole menu reopens the dessert course, but the dish dropped before does not
    // return.
    expect(pickedIn(chooseFormat(half, false), 'c3')).toBe(0)
  })

  test('a full course leads to the next one that lacks dishes', () => {
    const started = choose(startMenu(menu, 1), { c1: 'A', c2: 'C' })
    expect(nextUnfilled(started, 'c1')?.id).toBe('c3')
    expect(nextUnfilled(choose(started, { c3: 'E' }), 'c1')).toBeUndefined()
  })

  // Two menus at 15, two surcharges of 3 for the doubled course and 2.5 for D make 38.5. With a
  // single A, the first menu costs 15 + 3 + 2.5 = 20.5 and the second, which has just C, 15 + 3 =
  // 18: the surcharge is due even where the second dish is lacking.
  test('the price counts menus, surcharges of dishes and of doubled courses, and the menus only once', () => {
    const two = choose(doubleCourse(resize(startMenu(menu, 1), 2), 'c1', true), { c2: 'D' })
    expect(priceSoFar(two)).toBe(38.5)
    // Once a course has been sent, the base of 2 × 15 counts as charged, which leaves 6 + 2.5.
    expect(priceSoFar(markSent(two, ['c3']))).toBe(8.5)
    // the menus in the cart cost the same, whether or not the course has all its dishes
    for (const firsts of ['A', 'A A B', 'A B A B'])
      expect(sumMoney(dealt(choose(two, { c1: firsts, c2: 'C' })).map(([, price]) => Number(price)))).toBe(
        38.5,
      )
  })

  test('a product chosen in a full course takes the place of an earlier one of the same choice', () => {
    // This choice is not among the menu's dishes. Adding and swapping compare the ids and parents
    // of picks, without looking the dish up.
    const choice: MenuDish = { id: 'S', opciones_productos: [{ producto_id: 'p1' }, { producto_id: 'p2' }] }
    const [ice, lemon] = ['Sin hielo', 'Limón'].map(nombre => ({ grupo: 'g', nombre, precio: 1 }))
    const tea = pickProduct(choice, { producto_id: 'p1' }, { id: 'p1', nombre: 'Té' }, [ice, lemon])
    const coffee = pickProduct(choice, { producto_id: 'p2', suplemento: 1 }, { id: 'p2', nombre: 'Café' })
    // Group and name of each option go into the id, with spaces removed, so the same product with
    // other options counts as another pick.
    expect(tea.id).toBe('sel_S_p1_g_Sinhielo_g_Limón')
    const two = addDish(addDish(resize(startMenu(menu, 1), 2), 'c3', tea), 'c3', tea)
    // `toBe` checks identity: a refused step hands back the very same object, not an equal copy.
    expect(addDish(two, 'c3', coffee)).toBe(two)
    // One unit of tea makes room, not the whole pick, so the other tea stays beside the coffee.
    expect(picked(addOrSwapProduct(two, 'c3', coffee), 'c3')).toBe(`${tea.id}×1 sel_S_p2×1`)
    // The pick being added is not a candidate for replacement, and nothing else of this choice is
    // there to give way.
    expect(addOrSwapProduct(two, 'c3', tea)).toBe(two)
    // E was chosen as a plain dish and has no parent choice, so it is not replaced and the full
    // course stays as it is.
    expect(addOrSwapProduct(choose(startMenu(menu, 1), { c3: 'E' }), 'c3', coffee).picks.c3[0].id).toBe('E')
  })

  test('units with options of their own reach the kitchen with them', () => {
    let two = resize(startMenu(menu, 1), 2)
    two = addDish(two, 'c1', pickVariant(dish('A'), 'x'))
    // Adding the pick that is already there matches by id and raises it to two units, instead of
    // making a second variant.
    two = addDish(two, 'c1', two.picks.c1[0])
    const options = [{ grupo: 'g', opcion: 'Sin sal', precio: 1 }, { opcion: 'Poco hecho' }]
    // One of two units is customized, so it is split off as `A_u_x_v_y`. The other keeps the id
    // `A_u_x` and has neither options nor note.
    two = customizePick(
      two,
      'c1',
      'A_u_x',
      { _modifiers_flat: options, _nota: ' alérgico ' },
      { units: 1, key: 'y' },
    )
    // The option's price of 1 is not added: two menus still cost 2 × 15.
    expect(priceSoFar(two)).toBe(30)
    expect(sentLines(two).map(line => line.notas)).toEqual(['', 'Sin sal | Poco hecho · alérgico'])
    // A pick with a single unit cannot be split, so the same composition comes back.
    expect(splitPick(two, 'c1', 'A_u_x', 'z')).toBe(two)
    expect(picked(removeDish(two, 'c1', 'A_u_x'), 'c1')).toBe('A_u_x_v_y×1')
  })

  test('a note stays with the units that it was written for', () => {
    let two = choose(resize(startMenu(menu, 1), 3), { c1: 'A A' })
    // Both units are customized, yet they still move to a new id, because the pick was a plain
    // one. That leaves the id `A` free, and the next tap on the dish starts a pick without the
    // note.
    two = customizePick(two, 'c1', 'A', { _nota: 'sin sal' }, { units: 2, key: 'x' })
    two = choose(two, { c1: 'A' })
    expect(sentLines(two).map(line => line.notas)).toEqual(['sin sal', 'sin sal', ''])
    // The plain unit goes first although customized ones exist. With no plain unit left, the pick
    // chosen last loses one.
    two = takeBackDish(two, 'c1', dish('A'))
    expect(picked(two, 'c1')).toBe('A_v_x×2')
    expect(picked(takeBackDish(two, 'c1', dish('A')), 'c1')).toBe('A_v_x×1')
  })

  test('a dish of another course costs the surcharge in place of its own', () => {
    // `menu_pases[0]` is Segundos. The surcharge of 4 replaces D's own 2.5, so the menu costs 15 +
    // 4 = 19, not 21.5.
    const cross = pickFromCourse(menu.menu_pases[0], dish('D', 2.5), 4)
    const one = addDish(startMenu(menu, 1), 'c1', cross)
    expect(dealt(one)).toEqual([['D (Segundos)', 19]])
  })
})

describe('sending', () => {
  test('the first menu gets the dishes chosen first, and each menu its own price', () => {
    // The units A, A, A, B are dealt two by two: A A to the first menu, A B to the second. Each
    // pays 15 + 3, and the second also 2.5 for D.
    const two = choose(doubleCourse(resize(startMenu(menu, 1), 2), 'c1', true), { c1: 'A A A B', c2: 'C D' })
    expect(dealt(two)).toEqual([
      ['A A C', 18],
      ['A B D', 20.5],
    ])
    // Three menus with one dish between them give one menu in the cart; the two without dishes are
    // not charged yet.
    expect(dealt(choose(resize(startMenu(menu, 1), 3), { c1: 'A' }))).toEqual([['A', 15]])
    expect(fullCourses(two).map(course => course.id)).toEqual(['c1', 'c2'])
  })

  test('an order holds one line a dish, tied together by menu, the price on the first', () => {
    const lines = sentLines(choose(resize(startMenu(menu, 1), 2), { c1: 'A B', c2: 'C C' }))
    // A line's id joins the menu's id, the dish's id and the place among that menu's dishes. The
    // menu's id holds its place in the batch and the start time, so both Cs get ids of their own.
    expect(lines.map(line => [line.id, line.parent_menu_id, line.precio_unitario, line.pase])).toEqual([
      ['menu_day_0_1-A-0', 'menu_day_0_1', 15, 1],
      ['menu_day_0_1-C-1', 'menu_day_0_1', 0, 2],
      ['menu_day_1_1-B-0', 'menu_day_1_1', 15, 1],
      ['menu_day_1_1-C-1', 'menu_day_1_1', 0, 2],
    ])
    // The size of the batch and whether the base was charged are noted on the first dish of the
    // first menu alone.
    expect(lines[0]).toMatchObject({ menu_nombre: 'MENU: Día', _menu_batch: 2, _menu_base_charged: true })
    expect(lines[2]).not.toHaveProperty('_menu_batch')
  })

  test('courses sent one by one charge the menus with the first', () => {
    const two = choose(resize(startMenu(menu, 1), 2), { c1: 'A B', c2: 'C D' })
    const [first, second] = openCourses(two)
    // The first course to go carries the base of both menus, 2 × 15, whichever course that is.
    expect(totalOf(linesOfCourses(two, [first], new Date(1)))).toBe(30)
    const after = markSent(two, ['c1'])
    const lines = linesOfCourses(after, [second], new Date(1))
    // The base is gone from these lines, leaving D's supplement. `precio_menu` still says 15,
    // which tells what the whole menu costs and not what this line charges.
    expect(lines.map(line => line.precio_unitario)).toEqual([0, 2.5])
    expect(lines[0]).toMatchObject({ notas: '[Menú Día · Segundos]', precio_menu: 15 })
    // The menu ids stay the same from one sending to the next; that is what ties the later dishes
    // to the earlier ones.
    expect(lines.map(line => line.parent_menu_id)).toEqual(['menu_day_0_1', 'menu_day_1_1'])
    // After a course has been sent, the number of menus is fixed.
    expect(resize(after, 3).size).toBe(2)
  })
})

describe('unfinished menus', () => {
  test('menus go on where each one stands', () => {
    // The first menu lacks its dessert, the second its main course and its dessert. The start
    // times 1 and 2 keep their ids apart.
    const lines = [
      ...sentLines(choose(startMenu(menu, 1), { c1: 'A', c2: 'C' })),
      ...sentLines(choose(startMenu(menu, 2), { c1: 'B' })),
    ]
    // Primeros is the one course that both menus have had. Two units are pending, which is not the
    // sum of the counts 1 and 2 for the courses.
    const unfinished = findUnfinished(menu, lines)
    expect(unfinished).toMatchObject({
      sentCount: 1,
      totalCount: 3,
      totalBatches: 2,
      pendingUnits: 2,
      pendingDetail: [
        { nombre: 'Segundos', count: 1 },
        { nombre: 'Postre', count: 2 },
      ],
    })
    if (!unfinished) return
    let resumed = resumeMenu(unfinished, 3)
    // Room is counted by what each menu lacks, not by the number of menus: one main course, two
    // desserts.
    expect([resumed.size, quotaOf(resumed, 'c2'), quotaOf(resumed, 'c3')]).toEqual([2, 1, 2])
    expect(resize(resumed, 3).size).toBe(2)
    resumed = choose(resumed, { c2: 'D', c3: 'E E' })
    // D passes over the first menu, which has had its main course, and goes to the second. Neither
    // base is charged again.
    expect(dealt(resumed)).toEqual([
      ['E', 0],
      ['D E', 2.5],
    ])
    expect(findUnfinished(menu, [...lines, ...sentLines(resumed)])).toBeNull()
  })

  test('a half menu lacks only courses that half menus have', () => {
    const half = chooseFormat(resize(startMenu(menu, 1), 2), true)
    expect(findUnfinished(menu, sentLines(choose(half, { c1: 'A A', c2: 'C C' })))).toBeNull()
    // One menu is complete and drops out, so `begun` holds just the one that lacks Segundos.
    const unfinished = findUnfinished(menu, sentLines(choose(half, { c1: 'A A', c2: 'C' })))
    expect(unfinished).toMatchObject({ pendingPaseNames: ['Segundos'], begun: [{ half: true }] })
  })

  test('a menu goes on as it was begun, though its first dish is gone and prices have changed since', () => {
    // Cutting off the first line removes the dish that carried the price. The format and the price
    // of the menu have to be read from the line that is left.
    const half = sentLines(choose(chooseFormat(startMenu(menu, 1), true), { c1: 'A', c2: 'C' })).slice(1)
    const later = { ...menu, nombre: 'Otro nombre', precio_medio_menu: 12 }
    const unfinished = findUnfinished(later, half)
    // 9 is what the menu cost when it was begun; today's 12 does not apply to it.
    expect(unfinished).toMatchObject({ pendingPaseNames: ['Primeros'], begun: [{ half: true, price: 9 }] })
    if (!unfinished) return
    expect(sentLines(choose(resumeMenu(unfinished, 2), { c1: 'B' }))).toMatchObject([
      { precio_menu: 9, precio_unitario: 0 },
    ])
    // nothing but a dessert to be chosen has cost nothing yet
    const waiting = half.map(line => ({ ...line, nombre: 'Para más tarde' }))
    // With only a waiting dessert on the table the base is still due, and at the 9 it was begun
    // with.
    expect(priceSoFar(resumeMenu(findUnfinished(later, waiting) ?? unfinished, 2))).toBe(9)
  })

  test('whole and half menus of a table go on together, each with its own courses and name', () => {
    const whole = choose(resize(startMenu(menu, 1), 2), { c1: 'A B' })
    const half = choose(chooseFormat(startMenu(menu, 2), true), { c1: 'B' })
    const unfinished = findUnfinished(menu, [...sentLines(whole), ...sentLines(half)])
    if (!unfinished) throw 'nothing found'
    // All three menus lack a main course, but only the two whole ones a dessert. The bases have
    // been charged, so D's 2.5 is the whole price.
    const all = choose(resumeMenu(unfinished, 3), { c2: 'C C D', c3: 'E E' })
    expect([quotaOf(all, 'c2'), quotaOf(all, 'c3'), offersHalf(all), priceSoFar(all)]).toEqual([
      3,
      2,
      false,
      2.5,
    ])
    expect(menusFor(all, startedCourses(all)).map(one => [one.nombre, one.subItems.length])).toEqual([
      ['MENU: Día', 2],
      ['MENU: Día', 2],
      ['MENU: Día (Medio)', 1],
    ])
  })

  // Both orders hold a dessert, but each has a course that the other lacks. Taken together as one
  // menu they would look complete; apart, the first lacks Segundos and the second Primeros.
  test('guests who began with different courses are two menus, and neither is charged again', () => {
    const lines = [
      ...sentLines(choose(startMenu(menu, 1), { c1: 'A', c3: 'E' })),
      ...sentLines(choose(startMenu(menu, 2), { c2: 'C', c3: 'E' })),
    ]
    const unfinished = findUnfinished(menu, lines)
    if (!unfinished) throw 'nothing found'
    expect(dealt(choose(resumeMenu(unfinished, 3), { c1: 'B', c2: 'D' }))).toEqual([
      ['D', 2.5],
      ['B', 0],
    ])
  })

  test('older dishes that name no menu of their own count as one, and can be completed', () => {
    const three = choose(resize(startMenu(menu, 1), 3), { c1: 'A A B' })
    // Without the menu's id and price, the three first courses cannot be told apart by guest and
    // are taken for one menu.
    const sent = sentLines(three).map(({ parent_menu_id, precio_menu, ...line }) => line)
    const unfinished = findUnfinished(menu, sent)
    expect(unfinished?.totalBatches).toBe(1)
    if (!unfinished) return
    const rest = choose(resumeMenu(unfinished, 3), { c2: 'C', c3: 'E' })
    expect(findUnfinished(menu, [...sent, ...sentLines(rest)])).toBeNull()
  })

  test('a menu cancelled whole is forgotten, one that has lost a dish can get another one', () => {
    const lines = sentLines(choose(startMenu(menu, 1), { c1: 'A', c2: 'C', c3: 'E' }))
    // Cancels the lines from this place on. They stand in course order, so 2 cancels just the
    // dessert and 0 the whole menu.
    const cancel = (from: number) =>
      lines.map((line, place) => (place < from ? line : { ...line, estado_item: 'cancelado' as const }))
    expect(findUnfinished(menu, cancel(2))?.pendingPaseNames).toEqual(['Postre'])
    expect(findUnfinished(menu, cancel(0))).toBeNull()
  })
})

test('a dessert left for later comes from its own course, and only its supplement is charged', () => {
  // The course also offers the entry for leaving the dessert until later, which must not come up
  // again once it is time to choose one.
  const course = { ...menu.menu_pases[2], menu_items: [dish('E', 2), dish('Para más tarde')] }
  // This rule would let the dessert course be taken twice for 3. `startDessert` has to leave it
  // out, since the waiting line has room for one dish.
  const reglas_oro = [{ pase: 'Postre', recargo: 3 }]
  let dessert = startDessert({ ...menu, reglas_oro, menu_pases: [menu.menu_pases[0], course] }, 'c3')
  expect(openCourses(dessert)).toMatchObject([{ nombre: 'Postre', menu_items: [{ id: 'E' }] }])
  // the line that waits takes one dish
  expect(surchargeOf(dessert.menu, course)).toBeUndefined()
  expect(chosenDessert(dessert)).toBeUndefined()
  // The resize has no effect here, and the price is E's supplement of 2, without the menu's base
  // of 15.
  dessert = addDish(resize(dessert, 2), 'c3', pickDish(course.menu_items[0]))
  expect([priceSoFar(dessert), dessert.size]).toEqual([2, 1])
  expect(chosenDessert(dessert)).toMatchObject({ id: 'E', nombre: 'E', suplemento: 2 })
})

describe('time bands', () => {
  // Days run from 0 for Sunday, so this is Monday to Friday. Both ends of the hours count as
  // inside.
  const noon = { tipo: 'recurrente' as const, dias: [1, 2, 3, 4, 5], inicio: '13:00', fin: '16:00' }
  // A beginning later than its end makes the band run past midnight.
  const late = { ...noon, inicio: '21:00', fin: '01:30' }
  // Without a last date, the band holds for its first date alone.
  const feast = { tipo: 'fecha' as const, fecha_inicio: '2026-05-04', inicio: '20:00', fin: '23:59' }
  // An empty first date leaves the beginning open, and without hours the band lasts all day.
  const untilFriday = { tipo: 'fecha' as const, fecha_inicio: '', fecha_fin: '2026-05-08' }

  // The times are UTC and Madrid is two hours ahead in May: 14:00Z is 16:00, the last minute of
  // `noon`. 4 May 2026 is a Monday. 8 May at 23:30Z is Saturday 01:30 there and still belongs to
  // Friday's band, while 3 May at 23:00Z is Monday 01:00 and would belong to Sunday, which is not
  // among the days.
  test.each([
    ['2026-05-04T11:00Z', [noon], true],
    ['2026-05-04T14:00Z', [noon], true],
    ['2026-05-04T14:01Z', [noon], false],
    ['2026-05-09T11:00Z', [noon], false],
    ['2026-05-04T19:00Z', [noon, feast], true],
    ['2026-05-05T19:00Z', [feast], false],
    // from Monday to Friday, into the night after
    ['2026-05-04T19:00Z', [late], true],
    ['2026-05-08T23:30Z', [late], true],
    ['2026-05-08T23:31Z', [late], false],
    ['2026-05-03T23:00Z', [late], false],
    ['2026-05-04T23:00Z', [{ ...feast, fin: '01:30' }], true],
    ['2026-05-05T19:00Z', [{ ...feast, fin: '01:30' }], false],
    ['2026-05-04T19:00Z', [untilFriday], true],
    ['2026-05-09T19:00Z', [untilFriday], false],
    ['2026-05-04T19:00Z', [{ ...untilFriday, fecha_fin: '' }], false],
    ['2026-05-04T03:00Z', [], true],
  ])('at %s', (time, bands, offered) => {
    expect(isOffered(bands, momentOf(new Date(time), 'Europe/Madrid'))).toBe(offered)
  })

  test('a dated dinner in Mexico is offered on its own evening', () => {
    // Mexico City is six hours behind UTC, so this is 20:30 on 4 May, though the UTC date is
    // already the 5th.
    expect(isOffered([feast], momentOf(new Date('2026-05-05T02:30Z'), 'America/Mexico_City'))).toBe(true)
  })
})

test('one more of a menu in the cart is a menu of its own; its later courses alone are not', () => {
  // The courses are passed as the menu stores them, so D comes before A and carries the price: 15
  // + 2.5 = 17.5.
  const [first] = menusFor(choose(startMenu(menu, 1), { c1: 'A', c2: 'D' }), menu.menu_pases)
  const lines = [first, anotherMenu(first, 'again')].flatMap(one => linesOfMenu(one, 'now'))
  // The copy is charged in full as well: 2 × 17.5.
  expect(totalOf(lines)).toBe(35)
  const unfinished = findUnfinished(menu, lines)
  expect(unfinished).toMatchObject({ totalBatches: 2, pendingDetail: [{ nombre: 'Postre', count: 2 }] })

  const [later] = menusFor(
    choose(resumeMenu(unfinished as NonNullable<typeof unfinished>, 2), { c3: 'E' }),
    menu.menu_pases,
  )
  // The later part costs 0, below the menu's 15 that its dish names. The first costs 17.5 and so
  // has paid for the menu itself.
  expect([first, later].map(isLaterPart)).toEqual([false, true])
})

test('a pizza has a size, whoever picks it, and more onion is another one than no onion', () => {
  // Two groups hold an option of the same name, so the name alone does not say whether onion is
  // added or left out. The size is a radio group, and where a guest names none its first option,
  // Mediana, is taken.
  const larder = {
    products: [{ id: 'pizza', nombre: 'Pizza', modificadores_ids: ['more', 'none', 'size'] }],
    groups: [
      { id: 'more', nombre: 'Extras', tipo: 'checkbox', opciones: [{ nombre: 'Cebolla', precio: 1 }] },
      { id: 'none', nombre: 'Sin', tipo: 'checkbox', opciones: [{ nombre: 'Cebolla' }] },
      {
        id: 'size',
        nombre: 'Tamaño',
        tipo: 'radio',
        opciones: [{ nombre: 'Mediana' }, { nombre: 'Grande' }],
      },
    ],
  }
  // The same pizza can be reached in two ways: as the product of a plain dish, and as a product of
  // a choice.
  const one = { id: 'one', producto_id: 'pizza' }
  const any = { id: 'any', opciones_productos: [{ producto_id: 'pizza' }] }
  const pizzas = { ...menu, menu_pases: [{ id: 'c', nombre: 'Pizzas', orden: 1, menu_items: [one, any] }] }
  // Builds a dish as a phone names it, by ids and names. It hides the outer `dish` helper within
  // this test, and only the choice also names a product.
  const dish = (dish: string, ...options: [group: string, name: string][]) => ({
    ...{ course: 'c', dish, units: 1, ...(dish === 'any' && { product: 'pizza' }) },
    options: options.map(([group, name]) => ({ group, name })),
  })
  const dishes = [
    dish('one'),
    dish('any', ['more', 'Cebolla']),
    dish('any', ['none', 'Cebolla'], ['size', 'Grande']),
  ]
  const asked = {
    menu: 'day',
    size: 4,
    half: false,
    doubled: [],
    dishes: [...dishes, dish('any', ['none', 'Cebolla'])],
  }
  const { composition, lost } = composeForGuest(pizzas, larder, asked, 0)
  expect(lost).toEqual([])
  // Four menus at 15; the extra onion's price of 1 is not added.
  expect(priceSoFar(composition)).toBe(60)
  // The kitchen's note leaves out the group, so the second and the fourth line read the same.
  expect(sentLines(composition).map(({ notas }) => notas)).toEqual([
    'Mediana',
    'Mediana | Cebolla',
    'Grande | Cebolla',
    'Mediana | Cebolla',
  ])
  // Four picks remain because the group is part of what tells them apart. By size and option name
  // alone, the second and the fourth would merge into one pick of two units.
  expect(composition.picks.c.map(({ _modifiers_flat = [] }) => _modifiers_flat.at(-1)?.grupo)).toEqual([
    'size',
    'more',
    'none',
    'none',
  ])
})

test('guests ask for hundreds of dishes out of thousands, and nobody else has to wait for it', () => {
  const things = (kind: string) =>
    Array.from({ length: 4000 }, (_, n) => ({
      id: `${kind}${n}`,
      nombre: kind,
      modificadores_ids: [],
    }))
  // The products of the choice have ids that the larder does not hold, so each lookup searches in
  // vain, which is the slowest case.
  const choice = { id: 'd', opciones_productos: things('gone').map(({ id }) => ({ producto_id: id })) }
  const menu = { id: 'm', menu_pases: [{ id: 'p', menu_items: [choice] }] } as unknown as SetMenu
  const dish = { course: 'p', dish: 'd', options: [], units: 1 }
  const asked = { menu: 'm', size: 1, half: false, doubled: [], dishes: Array(400).fill(dish) }
  const began = performance.now()
  expect(composeForGuest(menu, { products: things('there'), groups: [] }, asked, 0).lost).toHaveLength(400)
  // The limit is generous for slow machines but catches nested searches: 400 dishes × 4000 choices
  // × 4000 products would be 6.4 billion comparisons.
  expect(performance.now() - began).toBeLessThan(3000)
})
