/** Column names that the compiler checks: a misspelt one does not compile, and one that was not read is not there. */

type ColumnOf<Row> = keyof Row & string

/** A column, a key inside a JSON column (`datos_cliente->>nombre`), or a column of an embedded table. */
export type Path<Row> = ColumnOf<Row> | `${ColumnOf<Row>}->${string}` | `${string}.${string}`

/** What a column is compared with. */
export type Comparable<Row, At> = At extends keyof Row ? NonNullable<Row[At]> : string | number | boolean

// ---------------------------------------------------------------- what a list names

type Space = ' ' | '\n' | '\t'
type Trim<Text extends string> = Text extends `${Space}${infer Rest}` | `${infer Rest}${Space}`
  ? Trim<Rest>
  : Text

/** `Depth` and one more for each bracket that opens in the text. */
type Opened<Text extends string, Depth extends 0[]> = Text extends `${string}(${infer Rest}`
  ? Opened<Rest, [...Depth, 0]>
  : Depth

/** What follows the bracket that closes the one before the text. */
type AfterBracket<Text extends string, Depth extends 0[] = [0]> = Text extends `${infer Inside})${infer Rest}`
  ? Opened<Inside, Depth> extends [0, ...infer Outer extends 0[]]
    ? Outer extends []
      ? Rest
      : AfterBracket<Rest, Outer>
    : Rest
  : ''

/** The list without the columns of its embedded tables: `id, mesas(numero_mesa)` becomes `id, mesas`. */
type Outside<List extends string> = List extends `${infer Before}(${infer Rest}`
  ? `${Before}${Outside<AfterBracket<Rest>>}`
  : List

type NamesIn<List extends string, Found extends string = never> = List extends `${infer First},${infer Rest}`
  ? NamesIn<Rest, Found | Trim<First>>
  : Found | Trim<List>

type Named<List extends string> = NamesIn<Outside<List>>

// ---------------------------------------------------------------- what is read

/** The list itself when all its names are columns, else a text that names the wrong ones. */
export type ColumnList<Row, List extends string> = [Exclude<Named<List>, ColumnOf<Row> | '*'>] extends [never]
  ? List
  : `there is no column ${Exclude<Named<List>, ColumnOf<Row> | '*'>}`

/** The row with the listed columns only; `Embedded` are the tables that come along with `*` when the list names them. */
export type Picked<Row, Embedded, List extends string> = Pick<
  Row & Embedded,
  ('*' extends Named<List> ? keyof Row : never) | (Named<List> & keyof (Row & Embedded))
>
