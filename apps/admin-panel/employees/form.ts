/** The form of an employee, new or known. */
import { html, nothing } from 'lit-html'
import { samplePhone } from '../../../domain/countries.ts'
import { country } from '../../shared/currency.ts'
import {
  choice,
  choices,
  type Form,
  longText,
  newForm,
  openForm,
  saveRow,
  text,
} from '../../shared/kit/index.ts'
import { picture } from '../../shared/kit/picture.ts'
import { loadFirstSteps } from '../first-steps.ts'
import { shutOut } from '../shut-out.ts'
import { page } from '../state.ts'
import { initEmployees, isManager, isRider, rolesOf, staff } from './staff.ts'

/**
 * Opens the form of an employee, stores the row and then sees to what depends on it. Roles are a
 * list while the form is open and a comma-separated text in the row, so they are converted in both
 * directions. The rider's fields are kept apart because they are stored just for people with the
 * role Repartidor. After saving, the staff list and the first steps are loaded again, and the
 * owner is asked about shutting out someone who has stopped being an active manager.
 */
const rider = { vehiculo: 'Moto', matricula: '', zona_reparto: '', estado_rider: 'disponible' }
/**
 * The keys of the options are what gets stored, hence "Manana" here and "Mañana" on screen. The
 * loaded rows carry no PIN, so that field starts empty for a known employee too.
 */
const blank = {
  foto_url: '',
  nombre: '',
  rol: [] as string[],
  estado: 'activo',
  telefono: '',
  pin: '',
  turno: 'Manana',
  notas: '',
  ...rider,
}

export async function openEmpModal(id?: string) {
  const employee = staff.rows?.find(one => one.id === id)
  // Without this an id that is no longer in the list would open the form for a new employee.
  if (id && !employee) return
  // Someone who is not a rider gets the defaults over whatever those columns hold, so that ticking
  // Repartidor shows Moto and disponible from the start. rol comes last to replace the stored text
  // with a list.
  const form = newForm(
    'emp',
    blank,
    employee && {
      ...employee,
      ...(isRider(employee) ? {} : rider),
      rol: rolesOf(employee),
    },
  )
  const stored = await openForm(form, {
    title: employee ? 'Editar Empleado' : 'Nuevo Empleado',
    size: 'large',
    // Whether the employee is known changes nothing but the hint under the PIN.
    fields: () => fields(form, Boolean(employee)),
    // Goes by the roles chosen now, not the stored ones: Camarero and Repartidor become
    // "Camarero,Repartidor", and the rider's fields are sent along. If Repartidor was unticked,
    // they are left out of what is sent. The joined rol has to follow the spread of person, which
    // still holds the list.
    save() {
      const { vehiculo, matricula, zona_reparto, estado_rider, ...person } = form.values
      const rol = person.rol.join(',')
      return saveRow('employees', employee, {
        ...person,
        id: form.id,
        local_id: page.adminLocalId,
        rol,
        ...(isRider({ rol }) ? { vehiculo, matricula, zona_reparto, estado_rider } : {}),
      })
    },
  })
  // what was refused may have been changed or deleted elsewhere
  if (stored || form.refusal) initEmployees()
  if (stored) loadFirstSteps()
  // Compares the row as it was on opening with the values just saved. A manager set from activo to
  // baja gives true here and false below, which leads to the question; one who was already
  // inactive does not.
  const managed = employee?.estado === 'activo' && isManager(employee)
  const manages = form.values.estado === 'activo' && form.values.rol.includes('Manager')
  if (stored && managed && !manages && page.isOwnersAccount)
    await shutOut({
      id: employee.id,
      title: 'Podría volver a entrar',
      question: `${employee.nombre} ya no puede entrar como Manager, pero conoce otros PIN.`,
      button: 'Retirar',
      isOut: true,
    })
}

/**
 * Drawn from form.values, so the rider's fields come and go with the role Repartidor. The keys of
 * the roles must match the names that isRider, isManager and the signs in looks.ts look for.
 */
const fields = (form: Form<typeof blank>, isKnown: boolean) => html`
  ${picture(form, 'foto_url', { label: 'Foto', bucket: 'empleados', folder: page.adminLocalId, sign: 'person' })}
  ${text(form, 'nombre', { label: 'Nombre Completo', required: 'El nombre es obligatorio.', capitals: 'words' })}
  ${choices(form, 'rol', {
    label: 'Rol(es)',
    required: 'Selecciona al menos un rol.',
    options: {
      Camarero: '🍜 Camarero',
      Cajero: '🧾 Cajero',
      Cocina: '👨‍🍳 Cocina',
      Manager: '🏆 Manager',
      Repartidor: '🛵 Repartidor',
    },
  })}
  <div class="grid gap-4 sm:grid-cols-2">
    ${choice(form, 'estado', {
      label: 'Estado',
      options: { activo: '✅ Activo', inactivo: '❌ Inactivo', baja: '⏸️ Baja temporal' },
    })}
    ${text(form, 'telefono', { label: 'Teléfono', type: 'tel', placeholder: samplePhone(country()) })}
    ${text(form, 'pin', {
      label: 'PIN de Acceso',
      hint: isKnown
        ? 'Déjalo vacío para no cambiarlo. Con uno nuevo tendrá que volver a entrar.'
        : 'Sin PIN no podrá entrar en los dispositivos.',
      placeholder: '4 digitos',
      keyboard: 'numeric',
      secret: true,
      most: 6,
      check: pin => (/^\d{4}$/.test(pin.trim()) ? undefined : 'El PIN debe tener cuatro cifras.'),
    })}
    ${choice(form, 'turno', {
      label: 'Turno',
      options: {
        Manana: '🌅 Mañana',
        Tarde: '☀️ Tarde',
        Noche: '🌙 Noche',
        Partido: '🔄 Partido',
        Flexible: '📊 Flexible',
      },
    })}
  </div>
  ${form.values.rol.includes('Repartidor') ? riderFields(form) : nothing}
  ${longText(form, 'notas', {
    label: 'Notas internas',
    placeholder: 'Observaciones, alergias, disponibilidad especial...',
  })}`

/**
 * Hiding this part does not by itself reset its values; it is save that leaves them out. The key
 * en_ruta is also what the figures above the staff list count.
 */
const riderFields = (form: Form<typeof blank>) => html`
  <fieldset class="grid gap-4 rounded-box bg-base-200 p-4 sm:grid-cols-2">
    <legend class="float-left font-semibold sm:col-span-2">Datos de Repartidor</legend>
    ${choice(form, 'vehiculo', {
      label: 'Vehiculo',
      options: { Moto: '🏍️ Moto', Bici: '🚲 Bici', Coche: '🚗 Coche', Patinete: '🛴 Patinete' },
    })}
    ${text(form, 'matricula', { label: 'Matricula / ID', placeholder: '1234 ABC' })}
    ${text(form, 'zona_reparto', {
      label: 'Zona de Reparto',
      placeholder: 'Ej: Centro, Barrio Norte...',
    })}
    ${choice(form, 'estado_rider', {
      label: 'Estado en ruta',
      options: { disponible: '✅ Disponible', en_ruta: '⏸️ En ruta', no_disponible: '❌ No disponible' },
    })}
  </fieldset>`
