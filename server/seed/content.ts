import { pageTypes } from '../../records/item'
import { answerKinds, displays, uses } from '../../records/item0'
import { feeKinds, lessonTypes } from '../../records/lesson'

/*
 * The lessons that come with the system: one of each type. Boxes and font sizes are in percent of the page's width.
 */

/** A page, question, element or answer. Its drawings and speech are looked up among the generated media. */
export interface SampleItem {
  Title: string
  /** drawings in its two picture slots */
  picture?: string
  picture1?: string
  /** the spoken text if it isn't the title, and the text spoken with the right answer */
  speech?: string
  speech0?: string
  children?: SampleItem[]
  /** the element disappears when the page's first element is read */
  untilTouched?: boolean
  [field: string]: unknown
}

interface SampleLesson extends SampleItem {
  /** the catalogue's folder, by its title */
  folder: string
  /** the drawing of its icon */
  cover: string
}

const ink = '#2B2A33'
const jade = '#17806D'
/** The colours that highlight the word being spoken. */
const highlightColors = { Ufcolor: '#D8452E', Ucolor: '#F2B33D', Ufcolor1: '#D8452E', Ucolor1: '#F2B33D' }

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

/** A page in landscape format. A reading page has no speech of its own, since its lines are read. */
const page = (
  Type: number,
  Title: string,
  picture: string,
  children: SampleItem[],
  more: Partial<SampleItem> = {},
): SampleItem => ({
  Title,
  Type,
  picture,
  children,
  speech: Type === pageTypes.reading ? '' : Title,
  Bgheight: 56,
  // A page with a grid of answers turns by itself, so the child needs time to choose.
  Staytime: Type === pageTypes.choice || Type === pageTypes.ordering ? 12 : 2,
  ...more,
})

/** A line that is read aloud; it turns green and grows a little while it is its turn. */
const line = (Title: string, Left0: number, Top0: number, size = 4.6): SampleItem => ({
  Title,
  Left0,
  Top0,
  Width0: 90 - Left0,
  Left1: Left0,
  Top1: Top0 - size * 0.06,
  Width1: 98 - Left0,
  Fsize0: size,
  Fsize1: size * 1.1,
  Fcolor0: ink,
  Fcolor1: jade,
  ...highlightColors,
})

/** A word on one of four cards; its picture appears on the sheet beside them. */
const card = (Title: string, picture1: string, speech: string, column: number, row: number): SampleItem => {
  const size = Title.length > 1 ? 8 : 11
  return {
    Title,
    picture1,
    speech,
    Txtpic: displays.both,
    Hideorig: 0,
    Textalign: 'center',
    Left0: 6 + 22 * column,
    Top0: 6 + 22 * row + (19 - 1.2 * size) / 2,
    Width0: 19,
    Left1: 53.5,
    Top1: 7,
    Width1: 40,
    Height1: 40,
    Fsize0: size,
    Fsize1: 9,
    Fcolor0: ink,
    Fcolor1: jade,
    ...highlightColors,
  }
}

/** An answer in a grid. On ordering pages `Seq` gives the order of the right ones. */
const answer = (Title: string, picture: string, Correct: number, Seq = 0): SampleItem => ({
  Title,
  picture,
  Correct,
  Seq,
  Txtpic: displays.both,
  Lheight: 1.5,
})

/** The layout of a question above a row of four pictures. */
const fourPictures = {
  Col3: 4,
  Fsize3: 6,
  Fsize4: 4.5,
  Psizew4: 19,
  Psizeh4: 42,
  Fcolor3: ink,
  Fcolor4: ink,
  Lheight: 1.7,
  ...highlightColors,
}

/** The star appears in the corner of a page when all its answers are found. */
const star: SampleItem = {
  Title: '星星',
  picture: 'star',
  speech: '',
  speech0: '太棒了，送你一颗星星！',
  Static: uses.star,
  Txtpic: displays.picture,
  Left0: 88,
  Top0: 2,
  Width0: 10,
  Height0: 10,
}

/** A sentence with a blank, on one of three cards. */
const sentence = (Title: string, Content: string, speech: string, speech0: string, row: number): SampleItem => ({
  Title,
  Content,
  speech,
  speech0,
  Left0: 31,
  Top0: 8.3 + 15 * row,
  Width0: 51,
  Fsize0: 7,
  Fcolor0: ink,
  ...highlightColors,
})

const spring: SampleLesson = {
  Title: '春天来了',
  Type: lessonTypes.combined,
  folder: '课文',
  cover: 'cover-spring',
  Orient: 1,
  Content: '读一读春天，认几个字，再去找星星。',
  children: [
    page(pageTypes.reading, '春天来了', 'spring1', [
      line('春天来了。', 6, 6, 5.4),
      line('花开了，草绿了。', 6, 15),
      line('小燕子飞回来了。', 6, 22.5),
      line('我们去看春天吧！', 6, 30),
    ]),
    page(
      pageTypes.reading,
      '认一认',
      'spring2',
      [
        card('花', 'word-flower', '花，开花的花。', 0, 0),
        card('草', 'word-grass', '草，小草的草。', 1, 0),
        card('树', 'word-tree', '树，大树的树。', 0, 1),
        card('燕子', 'word-swallow', '燕子，小燕子。', 1, 1),
        {
          Title: '点一个字\n看一看',
          speech: '',
          Static: uses.static,
          untilTouched: true,
          Textalign: 'center',
          Left0: 53,
          Top0: 20,
          Width0: 41,
          Fsize0: 5,
          Fcolor0: '#A9BDB5',
        },
      ],
      { speech: '点一点，认一认。' },
    ),
    page(
      pageTypes.choice,
      '谁会飞？',
      'spring3',
      [
        answer('燕子', 'swallow', answerKinds.right),
        answer('小鱼', 'fish', answerKinds.wrong),
        answer('蝴蝶', 'butterfly', answerKinds.right),
        answer('小兔', 'rabbit', answerKinds.wrong),
        star,
      ],
      { ...fourPictures, speech0: '燕子会飞，蝴蝶也会飞。' },
    ),
    page(
      pageTypes.ordering,
      '小树怎样长大？',
      'spring4',
      [
        answer('种子', 'plant-seed', answerKinds.right, 10),
        answer('小芽', 'plant-sprout', answerKinds.right, 20),
        answer('小树', 'plant-sapling', answerKinds.right, 30),
        answer('大树', 'plant-tree', answerKinds.right, 40),
        star,
      ],
      {
        ...fourPictures,
        Content: '种子、小芽、小树、大树',
        speech: '小树怎样长大？按先后点一点。',
        speech0: '种子发芽，长成小树，再长成大树。',
      },
    ),
    page(
      pageTypes.free,
      '春天怎么了？',
      'spring5',
      [
        sentence('花【?】了。', '开', '花怎么了？', '花开了。', 0),
        sentence('草【?】了。', '绿', '草怎么了？', '草绿了。', 1),
        sentence('燕子【?】回来了。', '飞', '燕子怎么回来了？', '燕子飞回来了。', 2),
        star,
      ],
      { Content: '开,绿,飞', speech: '想一想，填一填。' },
    ),
    page(pageTypes.reading, '春天真美', 'spring6', [
      { ...line('春天真美！', 36, 26, 5.6), Width0: 28, Left1: 34, Width1: 32, Textalign: 'center' },
      {
        Title: '奖章',
        picture: 'medal',
        speech: '',
        speech0: '你得到了春天的奖章！',
        Static: uses.medal,
        Medal: 2,
        Txtpic: displays.picture,
        Left0: 41,
        Top0: 6,
        Width0: 18,
        Height0: 18,
      },
      {
        Title: '两颗星星\n换一枚奖章',
        speech: '',
        Static: uses.medal,
        Medal: -2,
        Left0: 34,
        Top0: 10,
        Width0: 32,
        Textalign: 'center',
        Fsize0: 3.6,
        Fcolor0: '#8A6A1F',
      },
    ]),
  ],
}

const sea: SampleLesson = {
  Title: '小鱼和大海',
  Type: lessonTypes.pages,
  folder: '绘本',
  cover: 'cover-sea',
  Orient: 1,
  Content: '小鱼去找大海，问了好多朋友。',
  children: [
    page(pageTypes.reading, '小鱼和大海', 'sea1', [line('小鱼和大海', 8, 6, 8), line('小鱼想去看大海。', 8, 19)]),
    page(pageTypes.reading, '乌龟', 'sea2', [
      line('小鱼问乌龟：“大海在哪里？”', 8, 5),
      line('乌龟说：“往前游，往前游。”', 8, 12.5),
    ]),
    page(pageTypes.reading, '螃蟹', 'sea3', [
      line('小鱼问螃蟹：“大海在哪里？”', 8, 5),
      line('螃蟹说：“往前游，往前游。”', 8, 12.5),
    ]),
    page(pageTypes.reading, '鲸鱼', 'sea4', [
      line('小鱼问鲸鱼：“大海在哪里？”', 8, 4),
      line('鲸鱼笑了：“你就在大海里呀！”', 8, 11.5),
    ]),
    page(pageTypes.reading, '大海', 'sea5', [
      line('小鱼看看四周，水蓝蓝的，朋友真多。', 8, 4),
      line('“啊，大海就是我的家！”', 8, 11.5),
    ]),
  ],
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
  Fsize1: 12,
  Fsize2: 24,
  Fsize3: 14,
  Psizew4: 19,
  Psizeh4: 34,
  Psizew5: 40,
  Psizeh5: 45,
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
  Fsize1: 4.4,
  Fsize5: 7,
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
  Fsize1: 6,
  Fsize3: 6,
  Fsize4: 4,
  Psizew4: 19,
  Psizeh4: 34,
  Psizew5: 40,
  Psizeh5: 42,
  Fsize5: 9,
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
  Fsize1: 7,
  Fsize3: 6,
  Fsize4: 7,
  Fsize5: 14,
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
