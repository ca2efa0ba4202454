/** Set up once for this till: its name, and the printer of its receipts. */
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { barPrinter, kitchenPrinter } from '../../shared/dining-room/printers.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { newForm, openForm, text, toggle } from '../../shared/kit/index.ts'
import { askForPrinter } from '../../shared/printer.ts'
import { device, nameTerminal } from '../device.ts'
import { checkAperturaCaja } from '../register/session.ts'

const savedPrinterKey = 'cashier_receipt_printer_config'

interface ReceiptPrinter {
  ip?: string
  epos: boolean
  /** Receipts come twice. */
  double_copy: boolean
  open_drawer?: boolean
}

/** This till as the restaurant's other devices know it. */
let registered: Rows['terminales'] | undefined

const ownRow = () => (registered?.nombre === device.terminal ? registered : undefined)

/** The till gets its name here or at the opening of its register. */
export const isRegistered = () => !device.terminal || ownRow() !== undefined

type PrinterColumns = Pick<Rows['terminales'], 'impresora_ip' | 'impresora_epos' | 'doble_copia'>

/**
 * Tells the restaurant which till this is, and learns what was set for it elsewhere. A till that gets a new name brings its printer
 * along.
 */
export async function _syncTerminalToBackend(printer?: PrinterColumns) {
  if (!restaurant.id || !device.terminal) return
  const [local_id, nombre] = [restaurant.id, device.terminal]
  const here = { device_id: device.id, ultimo_acceso: new Date(serviceTime()).toISOString(), ...printer }
  const terminals = () => backendClient.from('terminales')
  const known = await terminals()
    .update(here)
    .eq('local_id', local_id)
    .eq('nombre', nombre)
    .select()
    .maybeSingle()
  const { data, error } =
    known.data || known.error
      ? known
      : await terminals()
          .upsert({ local_id, nombre, ...printerHere(), ...here }, { onConflict: 'local_id,nombre' })
          .select()
          .single()
  if (error) console.error('[Terminal] No se pudo registrar el terminal:', error.message)
  else registered = data ?? undefined
}

/** Its printer may be set up in the back office. */
export const followTerminal = () =>
  backendClient
    .channel(`terminals-${restaurant.id}`)
    .onChange({ table: 'terminales', event: '*', filter: `local_id=eq.${restaurant.id}` }, change => {
      if (change.event !== 'DELETE') {
        if (change.new.nombre === device.terminal) registered = change.new
      } else if (registered?.id === change.old.id)
        // until this till is registered again, nothing is set for it
        registered = { ...registered, impresora_ip: null, abrir_cajon: true }
    })
    .join()

// ---------------------------------------------------------------- the printer of its receipts

function savedHere(): ReceiptPrinter | undefined {
  try {
    const saved = JSON.parse(localStorage.getItem(savedPrinterKey) ?? 'null')
    return saved?.ip ? saved : undefined
  } catch {
    return undefined
  }
}

function printerHere(): Partial<PrinterColumns> {
  const saved = savedHere()
  return saved?.ip
    ? { impresora_ip: saved.ip, impresora_epos: saved.epos, doble_copia: saved.double_copy }
    : {}
}

function saveHere(printer: ReceiptPrinter) {
  try {
    if (printer.ip) localStorage.setItem(savedPrinterKey, JSON.stringify(printer))
    else localStorage.removeItem(savedPrinterKey)
  } catch {}
}

export function getReceiptPrinterConfig(): ReceiptPrinter {
  const row = ownRow()
  if (row?.impresora_ip)
    return {
      ip: row.impresora_ip,
      epos: row.impresora_epos,
      double_copy: row.doble_copia,
      open_drawer: row.abrir_cajon,
    }
  const ip = barPrinter() ?? kitchenPrinter()
  return (
    savedHere() ?? {
      ip,
      epos: ip !== undefined,
      double_copy: !!ip && restaurant.printers.double_copy === true,
    }
  )
}

/** Where receipts go: a till whose own printer takes no such documents uses the restaurant's. */
export function receiptPrinter() {
  const { ip, epos, double_copy } = getReceiptPrinterConfig()
  return { address: epos && ip ? ip : (barPrinter() ?? kitchenPrinter()), copies: double_copy ? 2 : 1 }
}

/** The drawer is wired to the printer of the receipts. */
export function drawerPrinter() {
  const { ip, epos } = getReceiptPrinterConfig()
  return epos ? ip : undefined
}

/** Whether cash that is taken opens the drawer: the office may switch that off for one till, or for all. */
export const opensForCash = () => restaurant.printers.open_drawer !== false && ownRow()?.abrir_cajon !== false

// ---------------------------------------------------------------- the dialog

export async function openTerminalSetupModal() {
  await _syncTerminalToBackend()
  const { impresora_ip, doble_copia } = ownRow() ?? {}
  const saved = savedHere()
  const form = newForm('terminal', {
    name: device.terminal ?? 'Caja 1',
    ip: impresora_ip ?? saved?.ip ?? '',
    double_copy: (impresora_ip ? doble_copia : saved?.double_copy) === true,
  })
  await openForm(form, {
    title: 'Configurar este terminal',
    button: 'Guardar configuración',
    leave: 'Más tarde',
    quick: true,
    fields: () => [
      text(form, 'name', {
        label: 'Nombre del terminal',
        placeholder: 'Ej: Caja 1',
        hint: 'Este nombre se usa para identificar la caja en los arqueos.',
        capitals: 'words',
        most: 40,
      }),
      text(form, 'ip', {
        label: 'IP de la impresora de caja',
        placeholder: '192.168.1.101',
        hint: 'Impresora ePOS donde sale el ticket del cliente tras cobrar. Déjalo vacío para usar la del restaurante.',
        capitals: 'none',
        most: 100,
      }),
      toggle(form, 'double_copy', {
        label: 'Doble copia del ticket',
        hint: 'Imprime dos copias del ticket de venta en esta impresora.',
      }),
    ],
    save: async () => {
      saveTerminalSetup(form.values, form.first)
      return { error: null }
    },
  })
}

type Setup = { name: string; ip: string; double_copy: boolean }

function saveTerminalSetup({ name, ip, double_copy }: Setup, before: Setup) {
  const address = ip.trim()
  nameTerminal(name.trim() || 'Caja 1')
  saveHere({ ip: address, epos: true, double_copy })
  askForPrinter(address)
  // under another name it may be a till whose printer is set already
  const isSet = address !== before.ip || double_copy !== before.double_copy
  void _syncTerminalToBackend(
    isSet ? { impresora_ip: address || null, impresora_epos: true, doble_copia: double_copy } : undefined,
  )
  checkAperturaCaja()
}
