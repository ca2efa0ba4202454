/** The options with which a dish is offered: groups of which exactly one is chosen ("radio"), and others of which any are. */
import type { ChosenOption, KeptOption, ModifierOption } from './orders/order-line.ts'

interface Group {
  id: string
  tipo: string
  opciones: ModifierOption[]
}

/** The groups of a dish as they are asked for: its size comes before twenty extras, and a group without options not at all. */
export const asAsked = <G extends Group>(groups: G[]): G[] => {
  const asked = groups.filter(({ opciones }) => opciones.length)
  return [...asked.filter(isOneOf), ...asked.filter(group => !isOneOf(group))]
}

export const isOneOf = ({ tipo }: Pick<Group, 'tipo'>) => tipo === 'radio'

/** Small and large have a price each. Of cooking points and side dishes several cost the same. */
export const areSizes = (group: Pick<Group, 'tipo' | 'opciones'>) =>
  isOneOf(group) &&
  group.opciones.length > 1 &&
  new Set(group.opciones.map(({ precio }) => Number(precio) || 0)).size === group.opciones.length

/** What a dish has as long as nobody chooses: the first option of each group of which one is chosen. */
export const firstOptions = (groups: Group[]): KeptOption[] =>
  groups.filter(isOneOf).flatMap(({ id, opciones: [first] }) => (first ? keptOption(id, first) : []))

/** What a guest has chosen, with the first option of each group of which one is to be chosen and none is. */
export const withFirstOptions = <Chosen extends { grupo: string; nombre: string }>(
  groups: Group[],
  chosen: Chosen[],
) => {
  const answered = new Set(chosen.map(({ grupo }) => grupo))
  return [...chosen, ...firstOptions(groups.filter(({ id }) => !answered.has(id)))]
}

export const keptOption = (grupo: string, { nombre, precio }: ModifierOption): KeptOption => ({
  grupo,
  nombre,
  precio: Number(precio) || 0,
})

/** The same as a dish of a set menu has it. */
export const optionInMenu = ({ grupo, nombre, precio }: KeptOption): ChosenOption => ({
  grupo,
  opcion: nombre,
  precio,
})

export const hasOneOfEach = (groups: Group[], options: KeptOption[]) =>
  groups.filter(isOneOf).every(({ id }) => options.filter(({ grupo }) => grupo === id).length === 1)
