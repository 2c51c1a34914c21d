import { answerKinds, displays } from '../../records/item0'
import { feeKinds, lessonTypes } from '../../records/lesson'
import { sea, spring } from './pageSamples'
import { answer, highlightColors, ink, jade, type SampleItem, type SampleLesson } from './sampleItem'

/*
 * The lessons that come with the system: one of each type. Boxes and font sizes are in percent of the page's width.
 */

/** What all sample lessons share: they are public, for beginners, and in the colours of the interface. */
export const lessonDefaults = {
  Feeid: feeKinds.public,
  Agefrom: 5,
  Ageto: 8,
  Fcolor1: ink,
  Fcolor2: ink,
  Fcolor3: ink,
  Fcolor4: ink,
  Fcolor5: ink,
  Fcolor6: '#6F6A75',
  Ficolor1: '#3A9D5D',
  Ficolor2: '#D8452E',
  Ficolor3: '#3A9D5D',
  Ficolor4: '#D8452E',
  Ficolor5: jade,
  ...highlightColors,
}

/** Animals by their character: what is said of each, and its drawing. */
const animals = {
  鸟: { picture: 'bird', speech: '鸟，小鸟的鸟。', Content: '小鸟在树上唱歌。' },
  鱼: { picture: 'fish', speech: '鱼，小鱼的鱼。', Content: '小鱼在水里游。' },
  牛: { picture: 'cow', speech: '牛，小牛的牛。', Content: '小牛在山坡上吃草。' },
  羊: { picture: 'sheep', speech: '羊，小羊的羊。', Content: '小羊穿着白毛衣。' },
  兔: { picture: 'rabbit', speech: '兔，小兔的兔。', Content: '小兔的耳朵长长的。' },
  虫: { picture: 'caterpillar', speech: '虫，毛毛虫的虫。', Content: '毛毛虫爱吃叶子。' },
}
const names = Object.keys(animals) as (keyof typeof animals)[]

const animalLesson: SampleLesson = {
  Title: '小动物',
  Type: lessonTypes.steps,
  folder: '识字',
  cover: 'cover-animals',
  Content: '听一听，找一找，认识六个动物的字。',
  Txtpic: displays.text,
  Txtpic0: displays.picture,
  Quo: 1,
  Col1: 3,
  Col2: 4,
  // Every character stands with its own animal and the three that follow it.
  children: names.map((Title, index) => ({
    Title,
    speech: animals[Title].speech,
    children: [0, 1, 2, 3].map((step) => {
      const name = names[(index + step) % names.length]!
      return { Title: name, ...animals[name], Correct: step ? answerKinds.wrong : answerKinds.right }
    }),
  })),
}

/** Digits in the blanks, since they are typed on a pad of digits. */
const count = (Title: string, Content: string, speech: string, speech0: string): SampleItem => ({
  Title,
  Content,
  speech,
  speech0,
})
const counting: SampleLesson = {
  Title: '数一数',
  Type: lessonTypes.fillIn,
  folder: '数学',
  cover: 'cover-count',
  Content: '数一数身边的东西，把数字填进去。',
  Quo: 1,
  Col1: 2,
  children: [
    count('一只手\n有【（ ）】个手指。', '5', '一只手有几个手指？', '一只手有五个手指。'),
    count('小兔\n有【（ ）】只耳朵。', '2', '小兔有几只耳朵？', '小兔有两只耳朵。'),
    count('小牛\n有【（ ）】条腿。', '4', '小牛有几条腿？', '小牛有四条腿。'),
    count('一个星期\n有【（ ）】天。', '7', '一个星期有几天？', '一个星期有七天。'),
    count('2个苹果再来1个，\n是【（ ）】个。', '3', '两个苹果，再来一个，是几个？', '两个加一个，是三个。'),
    count('5只小鸟飞走1只，\n还有【（ ）】只。', '4', '五只小鸟，飞走一只，还有几只？', '五只飞走一只，还有四只。'),
  ],
}

const ordered = (titles: string[], drawings: string) =>
  drawings.split(' ').map((picture, index) => answer(titles[index]!, picture, answerKinds.right, 10 * (index + 1)))
const sorting: SampleLesson = {
  Title: '排一排',
  Type: lessonTypes.sorting,
  folder: '科学',
  cover: 'cover-order',
  Content: '谁在先，谁在后？按顺序点一点。',
  Txtpic: displays.text,
  Txtpic0: displays.both,
  Quo: 1,
  Col1: 1,
  Col2: 4,
  children: [
    {
      Title: '一年四季怎么排？',
      Content: '春天、夏天、秋天、冬天',
      speech0: '春天过了是夏天，秋天过了是冬天。',
      children: ordered(['春天', '夏天', '秋天', '冬天'], 'season-spring season-summer season-autumn season-winter'),
    },
    {
      Title: '一天里谁先谁后？',
      Content: '早晨、中午、傍晚、夜晚',
      speech0: '早晨太阳升起来，夜晚月亮出来了。',
      children: ordered(['早晨', '中午', '傍晚', '夜晚'], 'day-morning day-noon day-evening day-night'),
    },
    {
      Title: '毛毛虫怎样变成蝴蝶？',
      Content: '卵、毛毛虫、蛹、蝴蝶',
      speech0: '毛毛虫睡一觉，变成了蝴蝶。',
      children: ordered(
        ['卵', '毛毛虫', '蛹', '蝴蝶'],
        'butterfly-eggs butterfly-caterpillar butterfly-cocoon butterfly-butterfly',
      ),
    },
  ],
}

/** Pairs of opposites: the first two are given, the child chooses the others. */
const opposites = (Title: string, [first, second, ...pairs]: string[]): SampleItem => ({
  Title,
  Content: pairs.map((pair) => pair.at(-1)).join(),
  children: [
    ...[first!, second!].map((example) => ({ Title: example, Txtbgcolor: '#FFF4D9' })),
    ...pairs.map((pair) => ({
      Title: `${pair.slice(0, 2)}【？】`,
      Content: pair.at(-1),
      speech: `${pair.slice(0, 2)}什么？`,
      speech0: `${pair}。`,
    })),
  ],
})
const pairs: SampleLesson = {
  Title: '大对小',
  Type: lessonTypes.relations,
  folder: '识字',
  cover: 'cover-pairs',
  Content: '找出意思相反的字，念一念。',
  Txtpic: displays.text,
  Txtpic0: displays.text,
  Quo: 1,
  Col1: 1,
  Col2: 3,
  children: [
    opposites('什么和什么相反？', ['大对小', '胖对瘦', '多对少', '高对低', '快对慢', '长对短']),
    opposites('在哪里？', ['上对下', '东对西', '左对右', '前对后', '里对外', '远对近']),
    opposites('什么样子？', ['黑对白', '哭对笑', '冷对热', '新对旧', '开对关', '来对去']),
  ],
}

const writing: SampleLesson = {
  Title: '写字：人口手',
  Type: lessonTypes.writing,
  folder: '写字',
  cover: 'cover-writing',
  Content: '人口手足\n日月水火\n山石田土',
}

export const samples: SampleLesson[] = [spring, sea, animalLesson, counting, sorting, pairs, writing]

/** The spoken feedback, which is attached to the clips of the system table. */
export const praise = ['答对了！', '真棒！', '你真聪明！']
export const comfort = ['再想一想。', '没关系，再试一次。']

/** Yields every text that the items and their children speak. */
export function* spokenTexts(children: readonly SampleItem[]): Generator<string> {
  for (const { Title, speech = Title, speech0, children: inner = [] } of children) {
    if (speech) yield speech
    if (speech0) yield speech0
    yield* spokenTexts(inner)
  }
}
