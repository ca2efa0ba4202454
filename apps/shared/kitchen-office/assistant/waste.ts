/** Guesses how much of an ingredient is lost when it is cleaned, for the form of a new one. */
import { readWaste, wasteQuestion } from '../../../../domain/recipe-assistant.ts'
import { change, type Form } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { askIA, assisted } from './ask.ts'

export function suggestMermaIA(form: Form<{ nombre: string; merma: string }>) {
  const name = form.values.nombre.trim()
  if (!name) return showToast('Escribe primero el nombre del ingrediente', 'error')
  return assisted('suggestMermaIA', 'Error IA', async () => {
    const waste = readWaste(await askIA(wasteQuestion(name), { max_tokens: 10, temperature: 0.2 }))
    change(form, 'merma', String(waste))
    showToast(`✨ IA sugiere ${waste}% de merma`)
  })
}
