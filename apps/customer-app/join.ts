/** Asks a diner for a name, so that everybody at the table knows whose dishes are whose. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../shared/backend/index.ts'
import { text } from '../shared/kit/fields.ts'
import { newForm, openForm } from '../shared/kit/form.ts'
import { keep, kept } from '../shared/phone-memory.ts'
import { showToast } from '../shared/toast.ts'
import { refreshTable } from './data.ts'
import { me, page } from './state.ts'

const why = 'Introduce tu nombre para identificar tus platos en la mesa.'

/** For guests who come while nobody serves. */
export const closedNotice = 'Ahora mismo no se puede pedir desde el móvil, pero puedes ver la carta.'

/** True once this phone's diner has a name. A diner without one is asked for it: `if (!(await hasName(…))) return`. */
export async function hasName(words = why): Promise<boolean> {
  if (me()) return true
  if (page.now.cerrado) {
    showToast(closedNotice, 'info', 5000)
    return false
  }
  const form = newForm('guest', { nombre: kept('guest_name') ?? '' })
  /** Once said, it counts for every try: a name may be missing, or the network. */
  let areOthers = false
  const startAnew = ({ currentTarget }: Event) => {
    areOthers = true
    ;(currentTarget as HTMLButtonElement).form?.requestSubmit()
  }
  const joined = await openForm(form, {
    title: '¡Bienvenido!',
    size: 'small',
    quick: true,
    button: 'Siguiente →',
    doing: 'Entrando...',
    leave: 'Ahora no',
    fields: () => html`
      <p>${words}</p>
      ${text(form, 'nombre', {
        label: 'Tu nombre',
        autocomplete: 'given-name',
        capitals: 'words',
        most: 40,
        required: 'Por favor, dime tu nombre para continuar.',
        check: name => (name.trim() === 'Cliente' ? 'Por favor, dime tu nombre para el ticket.' : undefined),
      })}
      ${page.now.quiza_otros ? begunBefore(areOthers, startAnew) : nothing}`,
    save: async () => {
      const nombre = form.values.nombre.trim()
      const { error } = await backendClient.rpc('rpc_unirse_mesa', {
        p_nombre: nombre,
        p_device_id: page.deviceId,
        p_somos_otros: areOthers,
      })
      if (error) {
        form.wrong.nombre = `Error al unirse: ${error.message}`
        return null
      }
      keep('guest_name', nombre)
      await refreshTable()
      return { error: null }
    },
  })
  return joined === true
}

/** The guests before have put their phones away, or have gone: only the guests know. */
const begunBefore = (areOthers: boolean, startAnew: (event: Event) => void) => html`
  <div class="grid gap-2 rounded-box bg-base-200 p-3">
    <p>Aquí hay un pedido a medias de otro móvil. ¿No es de tu grupo?</p>
    <button
      class="btn btn-lg text-base ${areOthers ? 'btn-neutral' : 'border-base-300 bg-base-100'}"
      type="button"
      aria-pressed=${areOthers}
      @click=${startAnew}
    >Somos otros</button>
  </div>`
