/** The courses of the menu in the form, each with its dishes; and the golden rules, which belong to courses. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { formatPriceNum } from '../../../shared/currency.ts'
import { redraw } from '../../../shared/draw.ts'
import { dishList, typeNext } from './dishes.ts'
import { type Draft, type DraftCourse, isBlank, newCourse } from './draft.ts'
import {
  addButton,
  edit,
  type MenuForm,
  rowAmount,
  rowButton,
  rowText,
  section,
  typeName,
} from './row-fields.ts'

/** Its name is typed at once. What was begun in the others and never filled in goes. */
function addDmPase({ courses }: Draft) {
  // Goes over all the courses, before the new one is there. Products never count as blank, so only
  // free dishes and choices with nothing in them are dropped.
  for (const one of courses) one.dishes = one.dishes.filter(dish => !isBlank(dish))
  const course = newCourse()
  courses.push(course)
  // Drawn before typeName is called, as the new course has no field on the page until then.
  redraw()
  typeName(course)
}

function moveDmPase({ courses }: Draft, place: number, by: 1 | -1) {
  // The inner splice runs first and takes the course out; the outer one puts it back in what is
  // left. With [A, B, C], place 1 and by 1, that is [A, C] and then [A, C, B]. The target must lie
  // within the list: a place of -1 would be counted from the end, which is why courseBlock passes
  // a condition for the first and the last course.
  courses.splice(place + by, 0, ...courses.splice(place, 1))
  redraw()
}

export const courseList = (form: MenuForm) => html`
  <section class="grid gap-3">
    <h3 class="text-lg font-semibold">Estructura del Menu (Pases)</h3>
    ${repeat(
      form.values.courses,
      ({ id }) => id,
      (course, place) => courseBlock(form, course, place),
    )}
    ${addButton('Añadir Pase', () => addDmPase(form.values))}
  </section>`

function courseBlock(form: MenuForm, course: DraftCourse, place: number) {
  // Keeps hold of the draft and not of its list: removing a course puts a new array in
  // values.courses, and the handlers have to work on the one that is there when they run.
  const { values } = form
  const name = nameOf(course, place)
  return html`<div class="grid gap-3 rounded-box bg-base-200 p-2 sm:p-3" role="group" aria-label=${name}>
    <div class="flex flex-wrap items-start gap-1">
      ${rowButton('arrow_upward', `Subir ${name}`, () => moveDmPase(values, place, -1), !place)}
      ${rowButton('arrow_downward', `Bajar ${name}`, () => moveDmPase(values, place, 1), place === values.courses.length - 1)}
      ${rowText(form, {
        id: `${course.id}-name`,
        label: 'Nombre del pase',
        placeholder: 'Nombre del Pase (ej: Primeros)',
        look: 'min-w-40 flex-1 max-sm:order-first max-sm:basis-full',
        value: course.nombre,
        typed: text => {
          course.nombre = text
        },
        next: () => typeNext(course),
      })}
      <label class="flex min-h-11 items-center gap-2 px-2 max-sm:flex-1 max-sm:px-1">
        <input
          class="checkbox checkbox-primary rounded-sm"
          type="checkbox"
          .checked=${course.incluido_en_medio_menu}
          @change=${({ target }: Event) => {
            course.incluido_en_medio_menu = (target as HTMLInputElement).checked
            redraw()
          }}
        />
        Incluir Medio Menú
      </label>
      ${rowButton(
        'delete',
        `Quitar ${name} y sus platos`,
        edit(() => {
          values.courses = values.courses.filter(one => one !== course)
        }),
      )}
    </div>
    ${dishList(form, course)}
  </div>`
}

/**
 * For labels only: a course without a name is called by its place, so place 1 gives "Pase 2",
 * while its own nombre stays empty in the draft.
 */
const nameOf = ({ nombre }: DraftCourse, place: number) => nombre.trim() || `Pase ${place + 1}`

// ---------------------------------------------------------------- golden rules

export function ruleList(form: MenuForm) {
  const { courses } = form.values
  // Only null means that there is no rule. An empty string is a rule whose amount has been
  // cleared, and it keeps its row while the person types another. A new rule goes to the first
  // course in this list, with 2.5 as its amount.
  const free = courses.filter(({ rule }) => rule === null)
  return section(
    'Reglas de Oro',
    html`
      ${courses.map((course, place) => (course.rule === null ? nothing : ruleRow(form, course, place)))}
      ${
        free.length
          ? addButton(
              'Añadir Regla',
              edit(() => {
                free[0].rule = formatPriceNum(2.5)
              }),
            )
          : html`<p class="text-sm opacity-75">${courses.length ? 'Todos los pases tienen su regla.' : 'Añade pases primero'}</p>`
      }
    `,
  )
}

/**
 * A rule is nothing but the rule field of its course, so choosing another course in the list moves
 * the amount there and leaves null behind. With "3" on A and B chosen, B gets "3" and A none. The
 * list offers just this course and those without a rule, so that no other amount is overwritten.
 * Rows follow the order of the courses, so the row may change its place after the move.
 */
function ruleRow(form: MenuForm, course: DraftCourse, place: number) {
  const { courses } = form.values
  const name = nameOf(course, place)
  return html`<div class="flex flex-wrap items-end gap-2">
    <label class="grid min-w-0 flex-1 basis-60 gap-1.5 text-sm font-medium">
      Si el cliente elige 2 platos de...
      <select
        class="select w-full text-base font-normal"
        @change=${({ target }: Event) => {
          const other = courses.find(({ id }) => id === (target as HTMLSelectElement).value)
          if (other) [other.rule, course.rule] = [course.rule, null]
          redraw()
        }}
      >
        ${courses.map((one, at) =>
          one === course || one.rule === null
            ? html`<option value=${one.id} .selected=${one === course}>${nameOf(one, at)}</option>`
            : nothing,
        )}
      </select>
    </label>
    <div class="grid gap-1.5">
      <span class="text-sm font-medium" aria-hidden="true">Recargo Extra</span>
      ${rowAmount(form, {
        id: `${course.id}-rule`,
        label: `Recargo Extra de ${name}`,
        value: course.rule ?? '',
        typed: text => {
          course.rule = text
        },
      })}
    </div>
    ${rowButton(
      'delete',
      `Quitar la regla de ${name}`,
      edit(() => {
        course.rule = null
      }),
    )}
  </div>`
}
