/** Run it when a version is given out: keeps its schema for the test that brings older data forward. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { readSchema, versionOf } from '../backend/server/database/schema.ts'

const schema = readSchema()
const { version, tables, change } = versionOf(schema)
const script = `${schema.statements.join(';\n\n')};

insert into private.schema_version (version, tables, change) values ('${version}', '${tables}', ${change});
`
const name = `${String(change).padStart(3, '0')}.sql.gz`
writeFileSync(join(import.meta.dirname, '../backend/schema/released', name), gzipSync(script))
