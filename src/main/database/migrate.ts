import { existsSync, readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import type { Database } from 'better-sqlite3'
import { backUpBeforeMigration } from './migration-backup'

export interface MigrationResult {
  from: number
  to: number
  /** Names of the migration files that were run, in their order. */
  applied: string[]
}

interface MigrationFile {
  version: number
  name: string
  sql: string
}

/** Thrown if a later version has written the database: this version would misread and damage it. */
export class NewerDatabaseError extends Error {}

/** Brings the schema up to date. Each file runs in its own transaction, so a failed one changes nothing. */
export function runMigrations(connection: Database, folder = findMigrationsDir()): MigrationResult {
  const files = loadMigrationFiles(folder)
  const from = schemaVersion(connection)
  const newest = files.at(-1)!.version
  if (from > newest) throw new NewerDatabaseError(`the database has version ${from}, known is ${newest}`)
  const pending = files.filter(file => file.version > from)
  if (from > 0 && pending.length > 0 && !connection.memory) backUpBeforeMigration(connection)
  for (const { version, sql } of pending) {
    connection.transaction(() => {
      connection.exec(sql)
      connection.pragma(`user_version = ${version}`)
    })()
  }
  return { from, to: schemaVersion(connection), applied: pending.map(file => file.name) }
}

/**
 * Finds the folder with the migration files. It is beside this module, or one level above it when the build
 * has put this module into a subfolder.
 */
export function findMigrationsDir(): string {
  const candidates = ['migrations', '../migrations'].map(folder => path.join(import.meta.dirname, folder))
  const found = candidates.find(folder => existsSync(folder))
  if (!found) throw new Error(`[nuv][db] migrations directory not found. Checked: ${candidates.join(', ')}`)
  return found
}

function schemaVersion(connection: Database): number {
  return connection.pragma('user_version', { simple: true }) as number
}

function loadMigrationFiles(folder: string): MigrationFile[] {
  const files = readdirSync(folder).flatMap(name => {
    const digits = /^(\d+)_.*\.sql$/.exec(name)?.[1]
    if (!digits) return []
    return { version: Number(digits), name, sql: readFileSync(path.join(folder, name), 'utf8') }
  })
  if (files.length === 0) throw new Error(`[nuv][db] no SQL migrations found in ${folder}`)
  return files.sort((a, b) => a.version - b.version)
}
