import { test } from 'vitest'
import { expectFolderOrder } from '../tests/folderOrder'

/** The server's folders from the ground up. */
const order = [
  'db',
  'http',
  'services',
  'access',
  'media',
  'lessons',
  'films',
  'whiteboard',
  'students',
  'scenes',
  'payments',
  'accounts',
  'classes',
  'admin',
  'seed',
  'commands',
]

test('folders import downwards only', () => expectFolderOrder(import.meta.url, order))
