/** A short evening on iPhones and iPads: their engine draws, rings and stores in its own way. */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { sizes } from './support/browser.ts'
import { tableOf } from './support/diner.ts'
import { dish, openKitchen, sendOrder } from './support/kitchen.ts'
import { service, sql, startService } from './support/site.ts'
import { hasWebKit, openWebKit } from './support/webkit.ts'

// Plays kitchen, waiter and guest on WebKit against one running service, or leaves it all out with
// a word on the console where that engine is missing. The two staff devices sign in once and keep
// their pages from test to test, so the tests build on each other and must run in this order: the
// waiter is back on the map when the table pays, and the kitchen still has its page open when the
// guest orders.
if (!hasWebKit)
  console.log(
    'Sin los paquetes webkit2gtk-driver y xvfb no se prueba nada en el motor de los iPhone y los iPad.',
  )

type Device = Awaited<ReturnType<typeof openWebKit>>

describe.runIf(hasWebKit)('on iPhones and iPads', () => {
  startService({ pages: true })

  const devices: Device[] = []
  async function take(size: keyof typeof sizes) {
    const device = await openWebKit(sizes[size])
    devices.push(device)
    return device
  }
  // Every device is noted when it is taken, so those opened within a test, such as the guest's,
  // are closed as well.
  afterAll(() => Promise.all(devices.map(device => device.close())))

  let restaurant: string
  // Both are undefined until the sign-in below has finished.
  let [kitchen, waiter]: Device[] = []
  beforeAll(async () => {
    restaurant = await openKitchen(service)
    await sql(
      `with menu as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id)
       insert into productos (local_id, categoria_id, nombre, precio_base)
       select $1::text::uuid, id, unnest(array['Croquetas', 'Solomillo']), 12 from menu`,
      restaurant,
    )
    ;[kitchen, waiter] = await Promise.all([
      enter('tablet', '1357', 'Fríos'),
      enter('handset', '2468', 'Comedor'),
    ])
  })

  async function enter(size: keyof typeof sizes, pin: string, shows: string) {
    const device = await take(size)
    await device.open(`${service.url}/admin-panel/login?local=${restaurant}`)
    await device.press('Acceso de empleados')
    for (const digit of pin) await device.press(digit)
    await device.see(shows)
    return device
  }

  test('a touch lets the kitchen ring for the order that a waiter sends, and a small message says so', async () => {
    // Puts all earlier orders away, as the test waits for an empty kitchen screen first.
    await sql('update comandas set kds_archivada = true')
    await kitchen.open(`${service.url}/kitchen-panel/`)
    await kitchen.press('Toca para que suene')
    await kitchen.see('Todo al día')
    // Counts the tones that start while the audio context is running; a suspended one adds 0,
    // since true counts as 1 and false as 0. The original function is still called, so the sound
    // itself goes on. It must come after the page is opened, because loading a page would throw
    // the counter away.
    await kitchen.run(`const { start } = OscillatorNode.prototype
      window.tones = 0
      OscillatorNode.prototype.start = function (when) { tones += this.context.state === 'running'; start.call(this, when) }`)

    await waiter.press('1')
    await waiter.press('ABRIR MESA')
    await waiter.press('Añadir Croquetas')
    await waiter.press('Pulsa para revisar pedido')
    await waiter.press('ENVIAR COMANDA')
    await waiter.see('Pedido enviado a cocina')
    expect(await waiter.run<number>('return document.querySelector(".zv-toasts").offsetHeight')).toBeLessThan(
      150,
    )
    await kitchen.see('CROQUETAS')
    expect(await kitchen.run('return tones')).toBeGreaterThan(0)
  })

  test('a screen that is switched on again shows its dishes, and a finger brings them to the pass', async () => {
    await sendOrder(service, '3', [dish('Tortilla')])
    await kitchen.open(`${service.url}/kitchen-panel/`)
    await kitchen.press('TORTILLA')
    await kitchen.see('EN PASE')
  })

  test('the table pays', async () => {
    await sendOrder(service, '4', [dish('Gazpacho', { precio_unitario: 14 })])
    // The table is found by its amount, so no other on the map may show 14.00€.
    await waiter.press('14.00€')
    await waiter.press('Pulsa para revisar pedido')
    await waiter.press('COBRAR MESA')
    await waiter.see('14.00€')
    await waiter.press('Efectivo')
    await waiter.see('Comedor')
    // Reads every payment there is, so this must remain the one test here in which somebody pays.
    await expect.poll(() => sql('select importe::float from pagos')).toEqual([{ importe: 14 }])
  })

  test('a guest orders', async () => {
    const { token } = await tableOf(service, '2')
    const guest = await take('handset')
    await guest.open(`${service.url}/customer-app/?token=${token}`)
    await guest.press('VER LA CARTA')
    await guest.type('Tu nombre', 'Ana')
    await guest.press('Siguiente')
    await guest.press('Añadir Solomillo')
    await guest.press('Mi Pedido')
    await guest.press('Confirmar Pedido')
    await guest.see('¡Pedido enviado a cocina!')
    // The kitchen page was opened two tests earlier and is not reloaded: the order has to reach it
    // by itself.
    await kitchen.see('SOLOMILLO')
  })
})
