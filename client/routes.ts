import type { RouteRecordRaw } from 'vue-router'
import { lessonTypes } from '../records/lesson'
import { type RoleKind, roles } from '../records/user'
import { common } from './core/common'

/** The home screen of each role. */
const homes: Record<RoleKind, string> = {
  [roles.guest]: '/home',
  [roles.administrator]: '/homeadmin',
  [roles.author]: '/homeuser',
  [roles.student]: '/homekid',
}

const LogMgmt = () => import('./admin/LogMgmt.vue')
const PayMgmt = () => import('./admin/PayMgmt.vue')
const ExercisePlayer = () => import('./exercises/ExercisePlayer.vue')

/** Every route, its screen loaded on demand. */
export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: () => homes[common.role] },
  { path: '/login', component: () => import('./shell/LoginScreen.vue') },
  { path: '/register', component: () => import('./shell/RegisterScreen.vue') },
  { path: '/account', component: () => import('./shell/AccountScreen.vue') },
  { path: '/home', component: () => import('./shell/HomeLesson.vue'), meta: { stateInQuery: true } },
  { path: '/homeadmin', component: () => import('./shell/HomeAdmin.vue') },
  { path: '/homeuser', component: () => import('./shell/HomeUser.vue'), meta: { stateInQuery: true } },
  { path: '/homekid', component: () => import('./shell/HomeKid.vue'), meta: { stateInQuery: true } },
  { path: '/offlinefile', component: () => import('./offline/Offlinefile.vue') },
  { path: '/showlessonread', component: () => import('./reader/ShowLessonread.vue') },
  { path: '/showlessonreme', component: ExercisePlayer, props: { type: lessonTypes.steps } },
  { path: '/showlessoncalc', component: ExercisePlayer, props: { type: lessonTypes.fillIn } },
  { path: '/showlessonsort', component: ExercisePlayer, props: { type: lessonTypes.sorting } },
  { path: '/showlessonrela', component: ExercisePlayer, props: { type: lessonTypes.relations } },
  { path: '/dict', component: () => import('./dictionary/Dict.vue') },
  { path: '/lessonmgmt', component: () => import('./catalogue/LessonMgmt.vue'), meta: { stateInQuery: true } },
  { path: '/itemmgmt', component: () => import('./items/ItemMgmt.vue'), meta: { stateInQuery: true } },
  { path: '/kidmgmt', component: () => import('./students/KidMgmt.vue') },
  { path: '/kidrecord', component: () => import('./results/KidRecord.vue') },
  { path: '/kidrecordshow', component: () => import('./results/KidRecordShow.vue') },
  { path: '/userkidlesson', component: () => import('./students/UserKidLesson.vue'), meta: { stateInQuery: true } },
  { path: '/lessonstepmgmt', component: () => import('./students/LessonstepMgmt.vue') },
  { path: '/lessonitemmgmt', component: () => import('./students/LessonitemMgmt.vue') },
  { path: '/kidcartoon', component: () => import('./scenes/KidCartoon.vue') },
  { path: '/cartoonmgmt', component: () => import('./scenes/CartoonMgmt.vue') },
  { path: '/userfilmlesson', component: () => import('./films/UserFilmLesson.vue'), meta: { stateInQuery: true } },
  { path: '/kidfilmlesson', component: () => import('./films/KidFilmLesson.vue'), meta: { stateInQuery: true } },
  { path: '/usermgmt', component: () => import('./people/UserMgmt.vue') },
  { path: '/deptmgmt', component: () => import('./people/DeptMgmt.vue') },
  { path: '/sharefolder', component: () => import('./people/ShareFolder.vue'), meta: { stateInQuery: true } },
  { path: '/sharemgmt', component: () => import('./people/ShareMgmt.vue') },
  { path: '/aumgmt', component: () => import('./audio/AuMgmt.vue') },
  { path: '/audiocut', component: () => import('./audio/Audiocut.vue') },
  { path: '/timbremgmt', component: () => import('./audio/timbres/TimbreMgmt.vue') },
  { path: '/video2gif', component: () => import('./pictures/gif/Video2Gif.vue') },
  { path: '/picmgmt', component: () => import('./pictures/PicMgmt.vue') },
  { path: '/itemdesign', component: () => import('./designer/ItemDesign.vue'), meta: { stateInQuery: true } },
  { path: '/bbsList', component: () => import('./board/BbsScreen.vue') },
  { path: '/logmgmt', component: LogMgmt },
  { path: '/logmgmt0', component: LogMgmt, props: { played: true } },
  { path: '/wxpay', component: () => import('./payments/Wxpay.vue') },
  { path: '/alipay', name: 'Alipay', component: () => import('./payments/OrderAlipay.vue') },
  { path: '/paymgmt', component: PayMgmt },
  { path: '/paymgmt0', component: PayMgmt, props: { sales: true } },
  { path: '/alipaymgmt', component: () => import('./admin/AlipayMgmt.vue') },
  { path: '/wxpaymgmt', component: () => import('./admin/WxpayMgmt.vue') },
  { path: '/authorizemgmt', component: () => import('./admin/AuthorizeMgmt.vue') },
  { path: '/sysmgmt', component: () => import('./admin/SysMgmt.vue') },
  { path: '/bbsmgmt', component: () => import('./board/BbsMgmt.vue') },
  { path: '/itemmgmt0', component: () => import('./elements/ItemMgmt0.vue') },
  { path: '/:unknown(.*)', redirect: '/' },
]
