/** Has the recipe written of something that is made in advance. It fills the fields, where the person reads and saves it. */
import { componentQuestion, readComponent } from '../../../../domain/recipe-assistant.ts'
import { redraw } from '../../draw.ts'
import type { Form } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { linesOfComponent } from '../data.ts'
import { type Component, openComponent } from '../state.ts'
import { askIA, assisted } from './ask.ts'

type Fields = Form<ReturnType<typeof readComponent> & { nombre: string }>

export function generateRecetaComponenteIA(component: Component, fields: Fields) {
  const name = fields.values.nombre.trim() || component.nombre
  if (!name || name === 'Nueva receta')
    return showToast(
      'Pon primero un nombre a la receta (ej: "Salsa tartar", "Marinada de salmón").',
      'error',
      6000,
    )
  const { rendimiento_cantidad, rendimiento_unidad } = component
  // what it yields stays with the ingredients that it has already: dishes cost by both
  const batch =
    linesOfComponent(component.id).length && rendimiento_cantidad
      ? `${rendimiento_cantidad} ${rendimiento_unidad ?? 'ud'}`
      : undefined
  return assisted('generateRecetaComponenteIA', 'Error generando receta', async () => {
    const { cantidad, unidad, ...read } = readComponent(await askIA(componentQuestion(name, batch)))
    if (openComponent()?.id !== component.id)
      return showToast(`La receta de "${name}" ha llegado cuando ya habías salido de ella.`, 'info')
    const filled = Object.entries(batch ? read : { ...read, cantidad, unidad }).filter(([, value]) => value)
    Object.assign(fields.values, Object.fromEntries(filled))
    redraw()
    showToast('Receta sugerida por IA — revisa y guarda')
  })
}
