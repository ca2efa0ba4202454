/** A field that only the owner's account changes, such as the tax id: everybody else reads it. */
import { text } from '../shared/kit/index.ts'
import { page } from './state.ts'

export const ownersText: typeof text = (form, name, field) =>
  page.isOwnersAccount
    ? text(form, name, field)
    : text(form, name, {
        label: field.label,
        secret: field.secret,
        placeholder: field.placeholder,
        isFixed: true,
        hint: 'Solo lo cambia el dueño, con su cuenta.',
      })
