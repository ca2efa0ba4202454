/** Column names that the compiler checks: a misspelt one does not compile. */

type ColumnOf<Row> = keyof Row & string

/** A column, a key inside a JSON column (`datos_cliente->>nombre`), or a column of an embedded table. */
export type Path<Row> = ColumnOf<Row> | `${ColumnOf<Row>}->${string}` | `${string}.${string}`

/** What a column is compared with. */
export type Comparable<Row, At> = At extends keyof Row ? NonNullable<Row[At]> : string | number | boolean

type Trim<Text extends string> = Text extends ` ${infer Rest}` | `${infer Rest} ` ? Trim<Rest> : Text
type NamesIn<List extends string> = List extends `${infer First},${infer Rest}`
  ? Trim<First> | NamesIn<Rest>
  : Trim<List>

/** The list itself when all its names are columns, else a text that names the wrong ones. */
export type ColumnList<Row, List extends string> = [Exclude<NamesIn<List>, ColumnOf<Row> | '*'>] extends [
  never,
]
  ? List
  : `there is no column ${Exclude<NamesIn<List>, ColumnOf<Row> | '*'>}`

/** The row with the listed columns only. */
export type Picked<Row, List extends string> =
  '*' extends NamesIn<List> ? Row : Pick<Row, NamesIn<List> & keyof Row>
