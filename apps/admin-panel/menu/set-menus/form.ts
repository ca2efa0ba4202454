/** The form of a set menu, new or known. */
import { html, nothing } from 'lit-html'
import { currency } from '../../../shared/currency.ts'
import { newForm, once, openForm, text, toggle } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { _autoTranslateCarta } from '../../languages/translate.ts'
import { bandList } from './bands.ts'
import { courseList, ruleList } from './courses.ts'
import { contentOf, draftOf, newMenu, type StoredMenu } from './draft.ts'
import { loadDynamicMenus, readMenu } from './menus.ts'
import { type MenuForm, section, wrongAmount } from './row-fields.ts'
import { type Editing, saveDynamicMenu } from './save.ts'

/** Without an id it is a new menu. The list may have stood open since the morning: the menu is read anew. */
export async function editDynamicMenu(id?: string): Promise<void> {
  // A menu without an id has nothing to be read from the backend, so its form opens straight away
  // from newMenu.
  if (!id) return openMenu()
  // The read runs under the menu's id in once, which may give back no answer; then no form is
  // opened.
  const answer = await once(id, () => readMenu(id))
  if (!answer) return
  // Three outcomes are told apart here: data opens the form, an error is shown with its message,
  // and neither of the two means the row is gone.
  if (answer.data) return openMenu(answer.data)
  const { error } = answer
  showToast(
    error ? `Error: ${error.message}` : 'Este menú ya no existe. Lo ha eliminado otra persona.',
    'error',
  )
  // The list is read again after either failure, so the card of a deleted menu does not stay on
  // the screen.
  await loadDynamicMenus()
}

/**
 * Runs one form from opening to closing. Each press of the save button goes through
 * saveDynamicMenu, and what that returned decides afterwards whether the menu counts as stored, is
 * opened again or is left as it was.
 */
async function openMenu(menu?: StoredMenu): Promise<void> {
  const draft = menu ? draftOf(menu) : newMenu()
  const form: MenuForm = newForm('dm', draft, { id: menu?.id })
  // courses and dishes are changed where they stand
  form.first = structuredClone(draft)
  // This one object lives as long as the form, because saveDynamicMenu notes each try in it. Here
  // first is the common ground from which both sides' changes are worked out, and isKnown lets a
  // missing row be read as a deletion instead of as a new menu.
  const editing: Editing = { id: form.id, first: contentOf(draft), isKnown: Boolean(menu) }
  // Kept outside the save callback because openForm only tells whether the form is done, which
  // does not distinguish a stored menu from "theirs".
  let outcome: Awaited<ReturnType<typeof saveDynamicMenu>> | undefined
  const isDone = await openForm(form, {
    title: menu ? 'Editar Menú Dinámico' : 'Nuevo Menú Dinámico',
    size: 'wide',
    button: '💥 Guardar Configuración de Menu',
    fields: () => fields(form),
    async save() {
      outcome = await saveDynamicMenu(editing, contentOf(form.values))
      // For "theirs" the form is ended as if it had been stored, since its content is given up.
      // For "left" the null keeps it open with everything typed so far.
      if (typeof outcome === 'string') return outcome === 'theirs' ? { error: null } : null
      if (!outcome.error) return outcome
      // The message is put on the form itself, and null is returned in place of the answer, so the
      // person can try again without typing anew.
      form.refusal = `Error al guardar el menú: ${outcome.error.message}`
      return null
    },
  })
  // what was refused may have been changed or deleted elsewhere
  if (outcome) await loadDynamicMenus()
  // Must come before the lines below: "theirs" also ends the form as done, and would otherwise be
  // announced as saved. The menu is read again and opened in a new form.
  if (outcome === 'theirs') return editDynamicMenu(form.id)
  if (!isDone) return
  showToast('Menú guardado correctamente.')
  _autoTranslateCarta()
}

function fields(form: MenuForm) {
  const { symbol } = currency()
  // Shared by the three price fields. An empty text counts as 0 and passes wrongAmount, which is
  // why the base price also needs its own required text; 999999 is accepted, 1000000 is not.
  const amount = { keyboard: 'decimal' as const, check: wrongAmount }
  return html`
    <p class="opacity-75">Gestión de pases y reglas de negocio</p>
    <div class="grid grid-cols-2 gap-4 sm:grid-cols-4">
      <div class="col-span-2">
        ${text(form, 'nombre', {
          label: 'Nombre del Menu',
          placeholder: 'Ej: Menu del Dia',
          capitals: 'sentences',
          required: 'Ponle un nombre al menú.',
        })}
      </div>
      ${text(form, 'precio_base', {
        ...amount,
        label: `Precio Base / Completo (${symbol})`,
        required: 'El precio es obligatorio.',
      })}
      ${text(form, 'precio_medio_menu', {
        ...amount,
        label: `Precio Medio Menu (${symbol})`,
        placeholder: '0',
        hint: 'Vacío: no hay medio menú.',
      })}
    </div>
    ${toggle(form, 'incluye_bebida', {
      label: 'Bebida incluida',
      hint: 'Los clientes lo leen en su móvil, junto al precio.',
    })}
    ${courseList(form)}
    ${ruleList(form)}
    ${section(
      'Elegir platos de otros pases',
      html`
        ${toggle(form, 'permitir_platos_otros_pases', {
          label: 'Permitirlo en este menú',
          hint: 'Apagado, solo puede hacerlo el personal, con el «Recargo Extra» del pase si lo tiene.',
        })}
        ${
          form.values.permitir_platos_otros_pases
            ? text(form, 'recargo_platos_otros_pases', {
                ...amount,
                label: `Recargo por elegir de otro pase (${symbol})`,
                placeholder: '0',
                hint: 'Este recargo se aplicara a cada plato elegido que no pertenezca al pase actual.',
              })
            : nothing
        }
      `,
    )}
    ${section(
      'Configuración Avanzada',
      html`
        ${toggle(form, 'activo', { label: 'Menu Activo', hint: '¿Debe mostrarse este menu a los clientes?' })}
        ${toggle(form, 'solo_camarero', {
          label: '👨‍🍳 Solo Camarero',
          hint: 'Menú para grupos — solo visible en el comandero, no en el QR de clientes',
        })}
        ${bandList(form)}
      `,
    )}`
}
