/** Says once what a value from outside has to be: the check that runs, and by it the type that the compiler knows. */

/** A validation answers where the value is not as it should be, such as "items.2.cantidad"; null when all of it is. */
export type Shape<Value> = ((given: unknown) => string | null) & { of?: [Value] }
type ValueOf<Of> = Of extends { of?: [infer Value] } ? Value : never

export const such =
  <Value>(isSuch: (given: unknown) => boolean): Shape<Value> =>
  given =>
    isSuch(given) ? null : ''

export const text = such<string>(given => typeof given === 'string')
/** As pages make ids, and the database writes them. */
export const isId = (given: unknown): given is string =>
  typeof given === 'string' && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(given)
export const id = such<string>(isId)
export const flag = such<boolean>(given => typeof given === 'boolean')
export const number = such<number>(Number.isFinite)
export const whole = (least: number, most: number) =>
  such<number>(given => Number.isInteger(given) && Number(given) >= least && Number(given) <= most)
/** Of a page that is led back to. */
export const address = such<string>(
  given =>
    typeof given === 'string' && given.length < 1000 && /^https?:\/\//.test(given) && URL.canParse(given),
)
export const oneOf = <const Word extends string>(...words: Word[]) =>
  such<Word>(given => words.includes(given as Word))

export const optional =
  <Value>(shape: Shape<Value>): Shape<Value | undefined> =>
  given =>
    given === undefined ? null : shape(given)

export const orNull =
  <Value>(shape: Shape<Value>): Shape<Value | null> =>
  given =>
    given === null ? null : shape(given)

export const either =
  <One, Other>(one: Shape<One>, other: Shape<Other>): Shape<One | Other> =>
  given =>
    one(given) === null ? null : other(given)

const first = (wrong: [place: string | number, inside: string | null][]) => {
  const [found] = wrong.filter(([, inside]) => inside !== null)
  return found ? found.filter(part => part !== '').join('.') : null
}

export const list =
  <Value>(shape: Shape<Value>, most: number): Shape<Value[]> =>
  given =>
    Array.isArray(given) && given.length <= most ? first(given.map((one, place) => [place, shape(one)])) : ''

type Fields = Record<string, Shape<unknown>>
type MayMiss<Of extends Fields> = {
  [Name in keyof Of]: undefined extends ValueOf<Of[Name]> ? Name : never
}[keyof Of]
type Plain<Value> = { [Name in keyof Value]: Value[Name] }
type ObjectOf<Of extends Fields> = Plain<
  { [Name in Exclude<keyof Of, MayMiss<Of>>]: ValueOf<Of[Name]> } & {
    [Name in MayMiss<Of>]?: ValueOf<Of[Name]>
  }
>

/** Unknown keys are left alone: pages of another version may send more. */
export const object =
  <const Of extends Fields>(fields: Of): Shape<ObjectOf<Of>> =>
  given =>
    typeof given === 'object' && given !== null
      ? first(Object.entries(fields).map(([name, shape]) => [name, shape((given as Fields)[name])]))
      : ''

/** The same, and nothing else: what is not understood is refused. */
export const only = <const Of extends Fields>(fields: Of): Shape<ObjectOf<Of>> => {
  const shape = object(fields)
  return given => {
    const unknown = Object.keys((given as object | null) ?? {}).find(name => !(name in fields))
    return unknown ?? shape(given)
  }
}
