/*
 * Holds the imports between the client's folders to one order: a folder may import from those
 * listed before it, so moving an entry changes what is allowed.
 */
import { test } from 'vitest'
import { expectFolderOrder } from '../tests/folderOrder'

/** The client's folders from the ground up. */
const order = [
  'core',
  'kit',
  'ink',
  'play',
  'accounts',
  'payments',
  'pictures',
  'board',
  'audio',
  'lessons',
  'catalogue',
  'items',
  'offline',
  'elements',
  'exercises',
  'designer',
  'dictionary',
  'whiteboard',
  'results',
  'reader',
  'students',
  'films',
  'scenes',
  'admin',
  'people',
  'settings',
  'shell',
]

test('folders import downwards only', () => expectFolderOrder(import.meta.url, order))
