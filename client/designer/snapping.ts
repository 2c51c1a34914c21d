import { computed } from 'vue'
import { common } from '../core/common'

/** The grid that boxes snap to, in pixels; undefined while snapping is off. */
export const snap = computed(() => (common.snapToGrid ? { x: common.gridX, y: common.gridY } : undefined))
