import type { RouteRecordRaw } from 'vue-router'

/** Every route, its screen loaded on demand. */
export const routes: RouteRecordRaw[] = []
