/** Buttons for the restaurant's own web site, which lead to its bookings and its online orders. */
import { html } from 'lit-html'
import {
  type ButtonTexts,
  buttonStyle,
  buttonsWith,
  elementOf,
  webButtons as kinds,
  linkOf,
  usualButtons,
  type WebButton,
} from '../../../domain/web-buttons.ts'
import { copyField } from '../../shared/copy-field.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { newForm, text } from '../../shared/kit/index.ts'
import { whenRead } from '../../shared/kit/one-row.ts'
import { pageForm, savePageForm } from '../../shared/kit/page-form.ts'
import { siteAddress } from '../../shared/site-address.ts'
import { colourField } from '../colour-field.ts'
import { heading } from '../heading.ts'
import { changeRestaurant, loadRestaurant, type Restaurant, restaurant } from '../restaurant.ts'
import { page } from '../state.ts'
import type { View } from '../view.ts'
import { webOrdersNote } from '../web-orders-note.ts'

const form = newForm('wb', usualButtons)
const storedIn = (row: Restaurant) => buttonsWith(row.config_web_buttons as Partial<ButtonTexts>)

const saveWebButtonsConfig = () =>
  savePageForm(
    form,
    typed => changeRestaurant(row => ({ config_web_buttons: buttonsWith({ ...storedIn(row), ...typed }) })),
    'Configuracion guardada',
  )

publish({ initWebButtons: loadRestaurant, renderWebButtonsPreview: redraw, saveWebButtonsConfig })

export const webButtons: View = {
  open: loadRestaurant,
  draw: () => [
    heading(
      'Botones para tu Web',
      'Copia estos enlaces y pegalos en tu web, Google My Business, Instagram o redes sociales.',
    ),
    whenRead(
      restaurant,
      row =>
        html`${webOrdersNote(row)}<div class="grid gap-4">${settings(row)} ${preview()} ${all.map(card)}</div>`,
    ),
  ],
}

const all = Object.keys(kinds) as WebButton[]
const names = { reservas: 'Reservas', llevar: 'Llevar', domicilio: 'Domicilio' }

const settings = (row: Restaurant) =>
  pageForm(form, {
    stored: storedIn(row),
    save: saveWebButtonsConfig,
    button: 'Guardar Configuración',
    fields: () =>
      all.map(
        button => html`<div class="grid grid-cols-[minmax(0,1fr)_7rem] gap-3">
        ${text(form, `text_${button}`, {
          label: `Texto ${names[button]}`,
          placeholder: kinds[button].text,
          atOnce: false,
        })}
        <div class="grid content-start gap-1">
          ${colourField(form, `color_${button}`, `Color ${names[button]}`)}
          <span class="text-center text-sm tabular-nums opacity-75">${form.values[`color_${button}`]}</span>
        </div>
      </div>`,
      ),
  })

/** Over which button the pointer is. */
let under: WebButton | '' = ''
const point = (button: typeof under) => () => {
  under = button
  redraw()
}

const linkTo = (button: WebButton) => linkOf(button, siteAddress(), page.adminLocalId)

const preview = () => {
  const texts = buttonsWith(form.values)
  return html`<section class="card gap-4 bg-base-100 p-5">
    <h2 class="text-lg font-semibold">Vista previa</h2>
    <div class="flex flex-wrap gap-4">
      ${all.map(
        button => html`<a
          class="max-w-full wrap-anywhere"
          href=${linkTo(button)}
          style=${buttonStyle(texts[`color_${button}`], under === button)}
          target="_blank"
          rel="noopener"
          @pointerenter=${point(button)}
          @pointerleave=${point('')}
        >${kinds[button].sign} ${texts[`text_${button}`]}</a>`,
      )}
    </div>
  </section>`
}

const card = (button: WebButton) => {
  const texts = buttonsWith(form.values)
  const link = linkTo(button)
  return html`<section class="card gap-4 bg-base-100 p-5">
    <h2 class="flex min-w-0 items-center gap-3 text-lg font-semibold">
      <span class="size-5 shrink-0 rounded-full" style="background:${texts[`color_${button}`]}"></span>
      <span class="min-w-0 wrap-anywhere">${kinds[button].sign} ${texts[`text_${button}`]}</span>
    </h2>
    <div class="grid gap-4 lg:grid-cols-2">
      ${copyField('Enlace directo', link)}
      ${copyField('Codigo HTML (para tu web)', elementOf(button, link, texts))}
    </div>
  </section>`
}
