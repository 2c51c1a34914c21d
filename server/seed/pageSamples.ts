import { pageTypes } from '../../records/item'
import { answerKinds, displays, item0, uses } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import { answer, highlightColors, ink, jade, type SampleItem, type SampleLesson } from './sampleItem'

/* The two sample lessons that have pages. Boxes and font sizes are in percent of the page's width. */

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
  Staytime: 2,
  ...more,
})

/** A line that is read aloud; it turns green and grows a little while it is its turn, in the same box, so that both move together. */
const line = (Title: string, Left0: number, Top0: number, size = 4.6): SampleItem => ({
  Title,
  Left0,
  Top0,
  Width0: 98 - Left0,
  Left1: Left0,
  Top1: Top0,
  Width1: 98 - Left0,
  Height1: item0.Height0,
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

/** The layout of a question above a row of four pictures. */
const fourPictures = {
  Col3: 4,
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

export const spring: SampleLesson = {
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
      { ...line('春天真美！', 34, 26, 5.6), Width0: 32, Width1: 32, Textalign: 'center' },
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

export const sea: SampleLesson = {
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
