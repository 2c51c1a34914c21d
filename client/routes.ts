/*
 * Maps the client's URL paths to screens, as a table for vue-router. Screens are given as
 * functions that import them, so their code is fetched at the first visit and not at the start.
 * The path `/` has no screen of its own: its redirect is a function, so it reads `common.role`
 * anew at each visit and follows a change of role. Unknown paths go to `/` and from there to the
 * same home. Every path in `homes` must therefore stay in the table, or the catch-all and `/`
 * would redirect to each other without end.
 */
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

/**
 * Shared by `/logmgmt` and `/logmgmt0`; only the second passes `played`. Both resolve to one
 * component, so unless the router view is keyed, Vue keeps the mounted instance between the two
 * paths and only changes the prop: setup code does not run again.
 */
const LogMgmt = () => import('./admin/LogMgmt.vue')
/**
 * Shared in the same way by `/paymgmt` and `/paymgmt0`, which differ only in `sales`. Their titles
 * are equal too, so the browser's tab does not tell them apart.
 */
const PayMgmt = () => import('./admin/PayMgmt.vue')
/**
 * One player serves four paths, and the fixed `type` prop tells it which kind of lesson to play:
 * `/showlessonsort`, for example, hands it `lessonTypes.sorting`. The type comes from the path
 * alone, never from the query. The settings list the same four names, without the slash, as their
 * exercise screens, so a further path needs an entry there as well.
 */
const ExercisePlayer = () => import('./exercises/ExercisePlayer.vue')

/** Every route, its screen loaded on demand. Its title stands in the browser's tab; players show their lesson's. */
export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: () => homes[common.role] },
  { path: '/login', component: () => import('./shell/LoginScreen.vue'), meta: { title: '登录' } },
  { path: '/register', component: () => import('./shell/RegisterScreen.vue'), meta: { title: '注册' } },
  { path: '/account', component: () => import('./shell/AccountScreen.vue'), meta: { title: '我的账号' } },
  { path: '/home', component: () => import('./shell/HomeLesson.vue'), meta: { stateInQuery: true } },
  { path: '/homeadmin', component: () => import('./shell/HomeAdmin.vue') },
  { path: '/homeuser', component: () => import('./shell/HomeUser.vue'), meta: { title: '课程', stateInQuery: true } },
  { path: '/homekid', component: () => import('./shell/HomeKid.vue'), meta: { title: '课程', stateInQuery: true } },
  { path: '/offlinefile', component: () => import('./offline/Offlinefile.vue'), meta: { title: '离线文件' } },
  { path: '/showlessonread', component: () => import('./reader/ShowLessonread.vue') },
  { path: '/showlessonreme', component: ExercisePlayer, props: { type: lessonTypes.steps } },
  { path: '/showlessoncalc', component: ExercisePlayer, props: { type: lessonTypes.fillIn } },
  { path: '/showlessonsort', component: ExercisePlayer, props: { type: lessonTypes.sorting } },
  { path: '/showlessonrela', component: ExercisePlayer, props: { type: lessonTypes.relations } },
  { path: '/dict', component: () => import('./dictionary/Dict.vue'), meta: { title: '字典' } },
  { path: '/lessonmgmt', component: () => import('./catalogue/LessonMgmt.vue'), meta: { title: '课程管理', stateInQuery: true } },
  { path: '/itemmgmt', component: () => import('./items/ItemMgmt.vue'), meta: { title: '题目', stateInQuery: true } },
  { path: '/kidmgmt', component: () => import('./students/KidMgmt.vue'), meta: { title: '学生管理' } },
  { path: '/kidrecord', component: () => import('./results/KidRecord.vue'), meta: { title: '查看成绩' } },
  { path: '/kidrecordshow', component: () => import('./results/KidRecordShow.vue'), meta: { title: '查看成绩' } },
  {
    path: '/userkidlesson',
    // The arrow function matters: a bare `import()` here would load the screen as soon as the
    // table is built. If loading fails, the navigation fails and the current screen stays.
    component: () => import('./students/UserKidLesson.vue'),
    meta: { title: '选择课程', stateInQuery: true },
  },
  { path: '/lessonstepmgmt', component: () => import('./students/LessonstepMgmt.vue'), meta: { title: '环节' } },
  { path: '/lessonitemmgmt', component: () => import('./students/LessonitemMgmt.vue'), meta: { title: '题目' } },
  { path: '/kidcartoon', component: () => import('./scenes/KidCartoon.vue'), meta: { title: '场景' } },
  { path: '/cartoonmgmt', component: () => import('./scenes/CartoonMgmt.vue'), meta: { title: '场景管理' } },
  {
    path: '/userfilmlesson',
    // This route and the next share a title, so only the path tells them apart.
    component: () => import('./films/UserFilmLesson.vue'),
    meta: { title: '课程电影', stateInQuery: true },
  },
  {
    path: '/kidfilmlesson',
    // Unlike the log and payment pairs, this is a component of its own, not the one above with
    // another prop.
    component: () => import('./films/KidFilmLesson.vue'),
    meta: { title: '课程电影', stateInQuery: true },
  },
  { path: '/usermgmt', component: () => import('./people/UserMgmt.vue'), meta: { title: '用户管理' } },
  { path: '/deptmgmt', component: () => import('./people/DeptMgmt.vue'), meta: { title: '机构管理' } },
  { path: '/sharefolder', component: () => import('./people/ShareFolder.vue'), meta: { title: '我的班级', stateInQuery: true } },
  { path: '/sharemgmt', component: () => import('./people/ShareMgmt.vue'), meta: { title: '共享' } },
  { path: '/aumgmt', component: () => import('./audio/AuMgmt.vue'), meta: { title: '语音管理' } },
  { path: '/audiocut', component: () => import('./audio/Audiocut.vue'), meta: { title: '音频剪辑' } },
  { path: '/timbremgmt', component: () => import('./audio/timbres/TimbreMgmt.vue'), meta: { title: '声音复刻' } },
  { path: '/video2gif', component: () => import('./pictures/gif/Video2Gif.vue'), meta: { title: '视频转GIF' } },
  { path: '/picmgmt', component: () => import('./pictures/PicMgmt.vue'), meta: { title: '图片管理' } },
  { path: '/itemdesign', component: () => import('./designer/ItemDesign.vue'), meta: { stateInQuery: true } },
  { path: '/bbsList', component: () => import('./board/BbsScreen.vue'), meta: { title: '提问' } },
  { path: '/logmgmt', component: LogMgmt, meta: { title: '访问记录' } },
  { path: '/logmgmt0', component: LogMgmt, props: { played: true }, meta: { title: '课程记录' } },
  { path: '/wxpay', component: () => import('./payments/Wxpay.vue'), meta: { title: '微信支付' } },
  { path: '/alipay', name: 'Alipay', component: () => import('./payments/OrderAlipay.vue'), meta: { title: '支付宝支付' } },
  { path: '/paymgmt', component: PayMgmt, meta: { title: '支付查询' } },
  { path: '/paymgmt0', component: PayMgmt, props: { sales: true }, meta: { title: '支付查询' } },
  { path: '/alipaymgmt', component: () => import('./admin/AlipayMgmt.vue'), meta: { title: '支付宝查询' } },
  { path: '/wxpaymgmt', component: () => import('./admin/WxpayMgmt.vue'), meta: { title: '微信支付查询' } },
  { path: '/authorizemgmt', component: () => import('./admin/AuthorizeMgmt.vue'), meta: { title: '数据授权' } },
  { path: '/sysmgmt', component: () => import('./admin/SysMgmt.vue'), meta: { title: '系统配置' } },
  { path: '/bbsmgmt', component: () => import('./board/BbsMgmt.vue'), meta: { title: '提问管理' } },
  { path: '/itemmgmt0', component: () => import('./elements/ItemMgmt0.vue'), meta: { title: '题目内容' } },
  { path: '/:unknown(.*)', redirect: '/' },
]
