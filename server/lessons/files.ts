import { lessonRoot } from '../../records/folders'
import type { House } from '../app'
import { authors, type Call, done, type Endpoints, refuse } from '../endpoint'
import { rootOf } from '../folders'
import { kinds } from '../media/kinds'
import { type StoredFile, takeIn } from '../media/records'
import { addLesson, addParts, type Part, type WholeLesson } from './copies'
import { lessonsFile, partsFile } from './fileOut'
import type { Fields } from './parts'
import { checkFolder, idsOf, lessonsOf, mayChange, mayCopy } from './rights'
import { unpack } from './unpack'

/** A medium of a lesson file, and what to do with it once it is stored. */
interface Embedded {
  path: string
  put(stored: StoredFile): void
}

const listOf = (value: unknown) => (Array.isArray(value) ? (value as Fields[]) : [])
