/** Keeps the schema as it is now for the test that brings the last version's data forward. Run it when one is given out. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { readSchema, versionOf } from '../backend/server/database/schema.ts'

const schema = readSchema()
const { version, tables, change } = versionOf(schema)
const script = `${schema.statements.join(';\n\n')};

insert into private.schema_version (version, tables, change) values ('${version}', '${tables}', ${change});
`
writeFileSync(join(import.meta.dirname, '../backend/schema/changes/released.sql.gz'), gzipSync(script))
