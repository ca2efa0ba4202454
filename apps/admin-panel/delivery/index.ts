/**
 * Takeaway and delivery: through which channels orders come, where the restaurant delivers and for how much, when, what the
 * platforms owe, and how each service is paid. Every tab has a file of its own; "Zonas de Envío" has two.
 */
import { html, nothing } from 'lit-html'
import { bringsOrders, pointOf } from '../../../domain/delivery.ts'
import { publish } from '../../shared/handlers.ts'
import { closeDialogs, once, storedSwitch, tabs } from '../../shared/kit/index.ts'
import { whenRead } from '../../shared/kit/one-row.ts'
import { heading } from '../heading.ts'
import { changeRestaurant, loadRestaurant, type Restaurant, restaurant } from '../restaurant.ts'
import type { View } from '../view.ts'
import { webOrdersNote } from '../web-orders-note.ts'
import { channels, channelsTab, dcDeleteChannel, dcEditChannel, dcToggleChannel } from './channels.ts'
import { dcSaveSchedule, hoursTab } from './hours.ts'
import { _dcTogglePayMethod, dcSavePaymentMethods, methodsTab } from './methods.ts'
import { dcSaveRestaurantAddress, pointSection } from './point.ts'
import { postcodesSection } from './postcodes.ts'
import {
  dcEliminarLiquidacion,
  dcGenerarLiquidacion,
  dcLoadLiquidaciones,
  dcMarcarCobrada,
  settlementsTab,
} from './settlements.ts'
import { dcDeleteZone, dcEditZone, zoneList, zones } from './zones.ts'

/**
 * Everything is read at once and whatever the tab, because the tabs share it: the settlements take
 * their platforms from the channels, the note on web orders needs the zones, and the trial of an
 * address needs both zones and restaurant.
 */
const initDeliveryConfig = () =>
  Promise.all([channels.load(), zones.load(), dcLoadLiquidaciones(), loadRestaurant()])

/**
 * A restaurant that is not read yet counts as off; the switch is closed during that time, so this
 * "off" is not taken for an answer.
 */
const isOn = () => restaurant.row !== null && bringsOrders(restaurant.row)

/** The other way round than it is shown. */
function dcToggleReparto() {
  // The new value is fixed before the work begins, from what is on the screen at the click. Worked
  // out inside the callback, it could turn round a value that has changed in the meantime.
  const reparto_activo = !isOn()
  return once('delivery', () => changeRestaurant(() => ({ reparto_activo })))
}

/**
 * Gives back a function that looks for the form when it is called, as the form exists only while
 * its dialog is open; without one nothing happens. requestSubmit fires the submit event, which the
 * plain submit() would skip, and with it the handler that saves.
 */
const send = (form: string) => () => document.querySelector<HTMLFormElement>(`form#${form}`)?.requestSubmit()

// Makes these functions reachable by name through the shared handlers. The names are therefore
// part of an interface: renaming one here needs the same change wherever it is called.
publish({ initDeliveryConfig, dcSaveRestaurantAddress, dcToggleReparto, dcSaveSchedule })
// dcOpenChannelModal drops whatever it is called with, so that an event or another argument is not
// taken for the id of a channel. dcOpenZoneModal below does the same for zones.
publish({ dcOpenChannelModal: () => dcEditChannel(), dcEditChannel, dcToggleChannel, dcDeleteChannel })
publish({ dcSaveChannel: send('dc-channel'), dcCloseChannelModal: closeDialogs })
publish({ dcOpenZoneModal: () => dcEditZone(), dcEditZone, dcDeleteZone })
publish({ dcSaveZone: send('dc-zone'), dcCloseZoneModal: closeDialogs })
publish({ dcLoadLiquidaciones, dcGenerarLiquidacion, dcMarcarCobrada, dcEliminarLiquidacion })
// The payment methods have no read of their own: they are part of the restaurant's row, so drawing
// them anew means loading that row.
publish({ dcRenderPaymentMethodsConfig: loadRestaurant, _dcTogglePayMethod, dcSavePaymentMethods })

/**
 * Postcodes stand in for distances, so their section goes as soon as the row has a point on the
 * map.
 */
const placeOf = (row: Restaurant) => [pointSection(row), pointOf(row) ? nothing : postcodesSection(row)]

/**
 * Holds functions, not drawings, so just the open tab is drawn. The keys have to match those given
 * to tabs() below; a tab that is not among them falls back to the channels.
 */
const panels: Record<string, () => unknown> = {
  '': channelsTab,
  // The list of zones stands outside whenRead, so it does not wait for the restaurant's row as the
  // address section does.
  zonas: () => [whenRead(restaurant, placeOf), zoneList()],
  horario: () => whenRead(restaurant, hoursTab),
  liquidaciones: settlementsTab,
  'metodos-pago': () => whenRead(restaurant, methodsTab),
}

export const deliveryConfig: View = {
  open: initDeliveryConfig,
  // Settlements are read again each time their tab is opened, on top of the read at opening the
  // view; the other tabs go on with what is loaded.
  turnTo: tab => tab === 'liquidaciones' && dcLoadLiquidaciones(),
  // The note on web orders is given whether a zone is active. While the zones are not read this is
  // undefined rather than false, which keeps "not known yet" apart from "none".
  draw: tab => html`
    ${heading('Llevar y Reparto', 'Configura canales de reparto, zonas de envío y horarios.', ownDelivery())}
    ${
      isOn()
        ? webOrdersNote(
            restaurant.row,
            zones.rows?.some(({ activo }) => activo),
          )
        : nothing
    }
    <div class="mb-5">
      ${tabs(
        'delivery-config',
        {
          '': 'Canales',
          zonas: 'Zonas de Envío',
          horario: 'Horario Reparto',
          liquidaciones: 'Liquidaciones',
          'metodos-pago': 'Métodos de Pago',
        },
        tab,
      )}
    </div>
    ${(panels[tab] ?? channelsTab)()}`,
}

/**
 * The switch follows isOn(), and turn calls dcToggleReparto, which works out the new value itself
 * and ignores what the switch passes.
 */
const ownDelivery = () => html`
  <label class="flex min-h-11 items-center gap-3 font-medium">
    Reparto Propio
    ${storedSwitch(isOn(), { closed: !restaurant.row, turn: dcToggleReparto })}
  </label>`
