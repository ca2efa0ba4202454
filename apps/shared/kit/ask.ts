/** Asks for one text: `const name = await askText('¿Cómo se llama la sala?')`. Nothing comes back when it is left. */
import { text } from './fields.ts'
import { newForm, openForm } from './form.ts'

export async function askText(question: string, value = '') {
  const form = newForm('ask', { answer: value })
  const given = await openForm(form, {
    title: question,
    size: 'small',
    button: 'Aceptar',
    fields: () => text(form, 'answer', { label: question, alone: true }),
  })
  return given && form.values.answer.trim()
}
