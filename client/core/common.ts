import { reactive } from 'vue'
import { audioFolders, pictureFolders } from '../../records/folders'
import { orientations } from '../../records/lesson'
import { maxUploadMegabytes } from '../../records/limits'
import { playStates } from '../../records/playback'
import { type RoleKind, roles } from '../../records/user'
import { persist } from './persist'
import type { paneNames } from './split'

/** What the client runs on: the values of `common.client`. */
export const clientKinds = { androidApp: 1, androidBrowser: 2, ios: 3, windows: 4, other: 5 } as const
type ClientKind = (typeof clientKinds)[keyof typeof clientKinds]
export type PaneName = (typeof paneNames)[number]

function clientKind(): ClientKind {
  const agent = navigator.userAgent
  if (window.AndroidBridge || window.AndroidInterface) return clientKinds.androidApp
  if (/Android/i.test(agent)) return clientKinds.androidBrowser
  if (/iPhone|iPad|iPod/i.test(agent)) return clientKinds.ios
  return /Windows/i.test(agent) || window.electronAPI ? clientKinds.windows : clientKinds.other
}

/** The per-user part of the state, with the values of a guest. */
export const guestState = {
  /** 0 for a guest */
  userID: 0,
  realName: '',
  userName: '',
  token: '',
  role: roles.guest as RoleKind,
  /** time of the last sign-in */
  Olright: '',
  /** comma list of the film being played, '' for none; the film, and the lesson where it goes on */
  filmlist: '',
  filmid: 0,
  filmlid0: 0,
  /** lessons that a list hands to the screen that sets steps or scenes for many */
  lessonids: null as string | null,
  /** a copy of one element */
  clipboardData: null as object | null,
}

/** What the page designer shows, with the values that it opens with. */
export const designerView = {
  /** its navigation bar */
  toolbarb: true,
  /** the display faces of elements, their effect faces, and the question grid of a page */
  showdiv0: true,
  showdiv1: true,
  showdiv4: true,
  /** the learning step in whose layout it shows an exercise */
  Lessonstep: 1,
  /** the order value that its voice dialog showed last */
  laSeq: 0,
}

/** The shared state. Screens read a value here where they need it and make no copies. */
export const common = reactive({
  appTitle: 'Qelvo',
  client: clientKind(),
  /** the build for the Android app */
  isAPP: import.meta.env.VITE_APP === '1',
  serverPath: '/',
  serverUrl: location.origin,
  /** cache buster in the URLs of media, empty until the user asks for 刷新 */
  randstr: '',

  ...guestState,

  ...pictureFolders,
  ...audioFolders,
  /** megabytes; nobody but administrators may upload more */
  maxfilesize: maxUploadMegabytes,
  /** accepted extensions, comma lists with dots */
  pictypes: '.png,.jpg,.jpeg,.gif,.webp,.bmp,.svg',
  videotypes: '.mp4,.webm,.mov',
  audiotypes: '.m4a,.mp3,.wav,.ogg',
  packagetypes: '.zip',
  vttypes: '.vtt,.smi,.ssa,.srt',
  /** every extension that the media library accepts */
  get picvideotypes(): string {
    return [this.pictypes, this.videotypes, this.audiotypes, this.packagetypes].join()
  },
  /** hundredths of a second by which the reading progress of new items leads the sound */
  pointspeed: 10,
  predefineColors:
    '#FFFFFF #888888 #000000 #FFCCCC #FF0000 #880000 #FFDDAA #FF8800 #BB5500 #FFFFBB #FFFF00 #888800 #CCFF99 #77FF00 #227700 #BBFFEE #00FF99 #008844 #99FFFF #00FFFF #008888 #CCDDFF #0066FF #003377 #CCBBFF #5500FF #220088 #E8CCFF #9900FF #550088 #FFB3FF #FF00FF #770077'.split(
      ' ',
    ),

  // The kind of the current screen; the route guard sets these.
  showLesson: false,
  showItemdesign: false,
  showRecord: false,
  showDict: false,
  showWriting: false,
  showLitem: false,

  // View.
  /** see `splitLayouts` */
  split: 0 as 0 | 1 | 2 | 3 | 4,
  /** 0 panes turn on their own, 12 13 23 123 consecutive pages, 120 130 230 1230 the same page */
  splitlink: 0,
  activewindow: 'mainwindow' as PaneName,
  isFullscreen: false,
  /** Pixels of the bar above every screen. In full screen it leaves its room to a lesson; lists can't do without its links. */
  get toolHeight(): number {
    return this.isFullscreen && this.hiddenToobar && (this.showLesson || this.showWriting) ? 0 : 50
  },
  hiddenToobar: true,
  hiddenNavigation: true,
  /** see `orientations`: the last one chosen in a player, the last one outside a player, and the user's preference */
  orient: orientations.landscape,
  orient0: orientations.landscape,
  orient1: orientations.any,
  scale: 1,
  /** percent */
  heightscale: 100,
  /** pixels kept free for a scroll bar in page layout: 21 or 0 */
  scrollWidth: 21,
  /** millimetres */
  pagesizew: 210,
  pagesizeh: 297,
  /** 1: the user's own background stands in for the scene */
  showBG: 0,
  /** opacity of the white veil over backgrounds */
  ctMarsk: 0,

  // Playing.
  /** see `playStates` */
  stay: playStates.paused,
  /** 1: the pen writes on the page, which no longer turns */
  hand: 0,
  /** percent: narration, and the sounds of right, wrong and turning pages */
  volume: 100,
  volumee: 100,
  voicespeed: 1,
  /** how often the lesson, a page and an element are read again, and an element followed in silence */
  repeatL: 0,
  repeatP: 0,
  repeatI: 0,
  repeatIf: 0,
  /** seconds that stand in for the lesson's own where the flag is 1: answer popup, page, element */
  staytiemL: 1,
  showstaytiemL: 0,
  staytiemI: 3,
  showstaytiemI: 0,
  staytiemI0: 0,
  showstaytiemI0: 0,
  /** reading stops at the pause marks; 1: they can be seen */
  breaker: true,
  breaker0: 1,
  /** 1: keyboards open with the right answer and confirm it */
  showAnswer: 0,
  /** background music: comma list of what was chosen, what plays, 1 plays it again and again */
  audiolist: '',
  audioid: 0,
  audiosingle: 0,
  volumebg: 100,

  // How reading looks.
  /** order numbers of answers: 1 shown; size and colour, 0 and '' the lesson's own */
  showSN: 0,
  sizeSN: 0,
  colorSN: '',
  /** 1: the colours below stand in for every lesson's own */
  showSet: 0,
  /** 1 single, 2 double line under what is being read */
  PointerStyle: 1,
  /** 1: the whole element stands out while it is read, 0: only the progress moves */
  pointScope: 1,
  /** pixels between a text and its lines */
  ulOffset: 5,
  Ufcolor: '#FF0000',
  Ucolor: '#FF0000',
  Ufcolor1: '#FF0000',
  Ucolor1: '#FF0000',
  Frcolor0: '',
  Frbgcolor0: '',
  Frustyle0: 'none',
  Frucolor0: '#000000',
  Frcolor1: '',
  Frbgcolor1: '',
  Frustyle1: 'none',
  Frucolor1: '#000000',
  /** text and outline in the exercise players, '' the lesson's own */
  Fontcolor: '',
  Fontcolor0: '',
  /** the font chosen for the lesson on screen, '' its own; screens draw `withChosenFont(lesson)` */
  chosenFont: '',
  /** order numbers that the page designer prints on elements */
  seqSize: 2,
  seqColor: '#0000FF',
  /** offset of the dictionary's writing grid, which depends on the font */
  top0: 0,

  ...designerView,

  // Drawing. Sizes and distances in pixels.
  /** the factor by which a captured part of a page is enlarged, in both directions */
  canvasScalew: 2 * devicePixelRatio,
  stickSize: 15,
  rotateSize: 1.5,
  snapDistance: 10,
  snapToGrid: false,
  gridX: 40,
  gridY: 20,
  /** the ruler: 0 solid, 1 dashed, 2 dotted; colours of its edge and of every 1, 5, 10, 50 and 100 millimetres */
  linetypet: 0,
  linewidtht: 1,
  linecolort: 'rgba(0, 0, 0, 0.3)',
  linecolort1: 'rgba(34, 119, 0, 0.8)',
  linecolort5: 'rgba(0, 0, 255, 0.8)',
  linecolort10: 'rgba(255, 0, 0, 0.8)',
  linecolort50: 'rgba(34, 119, 0, 0.8)',
  linecolort100: 'rgba(0, 0, 255, 0.8)',
  /** 0 no scale, 1 degrees, 2 millimetres, 3 both; where it begins: 0 middle, 1 top left, 2 bottom right */
  measuret: 3,
  measured: 0,
})

export const isAdministrator = () => common.role === roles.administrator

/** Stores this tab's user again, after somebody else has signed in in another. */
export const storeUser = persist(common, {
  ID: 'userID',
  Realname: 'realName',
  Username: 'userName',
  Token: 'token',
  Role: 'role',
  Olright: 'Olright',
  randstr: 'randstr',
  filmlist: 'filmlist',
  filmid: 'filmid',
  filmlid0: 'filmlid0',
  orient1: 'orient1',
  ctMarsk: 'ctMarsk',
})
