import { computed } from 'vue'
import { common } from '../core/common'

/** The grid that boxes keep to, in pixels, where the teacher wants one. */
export const snap = computed(() => (common.snapToGrid ? { x: common.gridX, y: common.gridY } : undefined))
