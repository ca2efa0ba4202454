/** Which ways of paying each service offers. What is ticked lies over what is stored until it is saved. */
import { html } from 'lit-html'
import { redraw } from '../../shared/draw.ts'
import { busyLabel, once } from '../../shared/kit/index.ts'
import { paymentMethods } from '../../shared/payment-methods.ts'
import { showToast } from '../../shared/toast.ts'
import { changeRestaurant, restaurant } from '../restaurant.ts'

/**
 * The keys do three jobs: they are the names under which the lists are stored in config_servicio,
 * the keys of ticked, and the names of the checkboxes, from which _dcTogglePayMethod learns the
 * service.
 */
const services = {
  metodos_pago_llevar: 'Para Llevar',
  metodos_pago_domicilio: 'Domicilio',
  metodos_pago_web: 'Web (pedidos online)',
}
type Service = keyof typeof services
type Ticks = Record<string, boolean>

/**
 * Holds just the boxes touched since the last save: true for ticked, false for cleared, no entry
 * for untouched. It is replaced at each tick and not changed in place; dcSavePaymentMethods relies
 * on that.
 */
let ticked: Partial<Record<Service, Ticks>> = {}

const fixed = ['Stripe Terminal', 'Tarjeta Regalo', 'Datáfono Banco', 'myPOS Terminal', 'NFC / Tap to Pay']
/**
 * The Set drops a method that stands in both lists, so it gets one box. A stored method that is
 * not offered here has no box, yet saving keeps it, as withTicks takes out only what was cleared.
 */
const offered = () => [...new Set([...paymentMethods(), ...fixed])]

/**
 * A missing setting or a service without a list gives an empty list, so withTicks can work on it
 * without a check.
 */
const storedIn = (settings: unknown, service: Service) =>
  (settings as Partial<Record<Service, string[]>> | undefined)?.[service] ?? []

/** In the order in which they were ticked; others may have ticked some meanwhile. */
const withTicks = (stored: string[], ticks: Ticks = {}) => [
  ...stored.filter(method => ticks[method] !== false),
  ...Object.keys(ticks).filter(method => ticks[method] && !stored.includes(method)),
]

export const dcSavePaymentMethods = () =>
  once('methods', async () => {
    // Remembers the very object that is being sent, to tell afterwards whether a box was touched
    // while the request was under way.
    const sent = ticked
    // The ticks are laid over the row that changeRestaurant hands in, for each service in turn,
    // and the other settings are carried along. Stored "A, B" with B cleared and C ticked becomes
    // "A, C"; a D that somebody else has added to the row stays in.
    const isStored = await changeRestaurant(({ config_servicio }) => ({
      config_servicio: {
        ...(config_servicio as object),
        ...Object.fromEntries(
          (Object.keys(services) as Service[]).map(service => [
            service,
            withTicks(storedIn(config_servicio, service), sent[service]),
          ]),
        ),
      },
    }))
    // After a failure the ticks are kept, so the boxes stand as they were left and the button can
    // be pressed again.
    if (!isStored) return
    // A different object means that a box was touched during the save, so the ticks stay. Those
    // already stored do no harm: laid over the new list they give the same list again.
    if (ticked === sent) ticked = {}
    showToast('Métodos de pago guardados ✓')
  })

/** The box says itself for which service and what it stands. */
export function _dcTogglePayMethod({ name, value, checked }: HTMLInputElement) {
  const service = name as Service
  // Both levels are copied, so the object held in sent stays as it was when the save began.
  ticked = { ...ticked, [service]: { ...ticked[service], [value]: checked } }
  redraw()
}

export const methodsTab = () => html`
  <p class="mb-4 opacity-75">Configura qué métodos de pago están disponibles en cada tipo de servicio. Sin marcar ninguno valen todos.</p>
  <div class="grid gap-4 lg:grid-cols-3">
    ${(Object.keys(services) as Service[]).map(
      service => html`<fieldset class="card bg-base-100 p-5">
        <legend class="float-left mb-2 text-lg font-semibold">${services[service]}</legend>
        ${offered().map(method => box(service, method))}
      </fieldset>`,
    )}
  </div>
  <div class="mt-4 grid justify-items-end lg:pr-12">
    <button class="btn btn-primary btn-lg max-sm:w-full" @click=${dcSavePaymentMethods}>
      ${busyLabel('methods', 'Guardar Métodos de Pago', 'Guardando…')}
    </button>
  </div>`

/**
 * What is shown comes from the same withTicks that saving uses, so a box stands as it would be
 * stored. It is bound as a property because a click changes the state of the box but not its
 * attribute.
 */
function box(service: Service, method: string) {
  const chosen = withTicks(storedIn(restaurant.row?.config_servicio, service), ticked[service])
  return html`<label class="flex min-h-11 items-center gap-3 rounded-field px-2 has-checked:bg-primary/10">
    <input
      class="checkbox checkbox-primary rounded-sm"
      type="checkbox"
      name=${service}
      value=${method}
      .checked=${chosen.includes(method)}
      @change=${({ target }: Event) => _dcTogglePayMethod(target as HTMLInputElement)}
    />
    <span class="min-w-0 wrap-break-word">${method}</span>
  </label>`
}
