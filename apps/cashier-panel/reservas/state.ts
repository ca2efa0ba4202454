/** State of the booking screen. The bookings themselves are in data.ts, the open form has its own state. */
import { type Service, serviceAt } from '../../../domain/booking-day.ts'
import { momentOf } from '../../../domain/wall-clock.ts'
import type { WeekHours } from '../../../domain/week-hours.ts'
import { serviceTime } from '../../shared/clock.ts'
import type { Room } from '../../shared/dining-room/records.ts'

export const page = {
  /** "none": the person signed in may read no restaurant. */
  start: 'loading' as 'loading' | 'none' | 'running',
  /** As guests read it. */
  name: 'Zantivo',
  /** The device's time zone until the restaurant's own is known. */
  timeZone: undefined as string | undefined,
  /** When the restaurant is open. */
  hours: {} as WeekHours,
  /** Without the bar, whose tables come and go. */
  rooms: [] as Room[],
  /** The day whose bookings are shown, "2027-01-31". */
  day: '',
  /** The day that the open form is about; empty while there is none. */
  formDay: '',
  /** The month that the calendar is turned to, "2027-01". */
  month: '',
  /** Its days with bookings in any state, and those with some that wait for the restaurant. */
  busyDays: new Set<string>(),
  waitingDays: new Set<string>(),
  tab: 'reservas' as 'reservas' | 'historial',
  search: '',
  services: { almuerzo: true, cena: true } as Record<Service, boolean>,
  showsSeated: false,
  showsWaiting: false,
  /** The panel at the side is narrow while the mouse is elsewhere. */
  isFolded: false,
  /** The booking whose menu is open, the state for which it was opened, and where it lies. */
  menu: null as { id: string; estado: string; place: string } | null,
}

/** Day and time at the restaurant. */
export const now = () => momentOf(new Date(serviceTime()), page.timeZone)

// ---------------------------------------------------------------- lunch and dinner

const filterKey = 'reservas_filter'

/** The services chosen on this device, else the one that is on now. */
export function recallServices() {
  const kept = localStorage.getItem(filterKey)
  const current = serviceAt(now().time)
  if (kept === null) page.services = { almuerzo: current === 'almuerzo', cena: current === 'cena' }
  else
    try {
      const { almuerzo, cena } = JSON.parse(kept)
      page.services = { almuerzo: almuerzo !== false, cena: cena !== false }
    } catch {
      // unreadable: both are shown
    }
}

export function turnService(service: Service) {
  page.services = { ...page.services, [service]: !page.services[service] }
  localStorage.setItem(filterKey, JSON.stringify(page.services))
}

/** The hour has come to the other one: it is shown too, whatever was chosen for the one before. */
export function turnToCurrentService() {
  if (localStorage.getItem(filterKey) === null) recallServices()
  else page.services = { ...page.services, [serviceAt(now().time)]: true }
}
