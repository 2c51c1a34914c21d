import type { Rights } from './rights'

export default {
  testnet: ['all', 'all', 'all', 'all'],
  testtoken: ['no', 'all', 'all', 'all'],
} satisfies Rights
