import { expect, test } from 'vitest'
import { pageTypes } from '../../records/item'
import { displays, item0, uses } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import { mediaKinds } from '../../records/media'
import { elementContext } from './context'
import { type ElementForm, newForm } from './form'
import { reshape, type Shape } from './reshape'

const contextOf = (Type: number) => elementContext({ Type: lessonTypes.combined, Txtpic0: displays.text }, { Type })
const long = '秋天来了，树叶黄了。'

/** Changes a form step by step, as the dialog does, and returns what is in it after each step. */
function afterEach(
  isNew: boolean,
  opened: Partial<ElementForm>,
  steps: readonly Partial<ElementForm>[],
  pageType: number = pageTypes.free,
) {
  const form = { ...newForm(), ID0: isNew ? 0 : 7, ...opened }
  const around = { context: contextOf(pageType), others: [{ ...item0, Pictype: 0 }], pageHeight: 141 }
  let shape: Shape = reshape({ form, chosen: form, isPlaced: !isNew }, form, around)
  return steps.map((step) => {
    shape = reshape(shape, { ...shape.form, ...step }, around)
    // Nothing follows from a change of nothing.
    expect(reshape(shape, shape.form, around).form).toEqual(shape.form)
    return shape.form
  })
}

const picture = {
  Title: '猫',
  Txtpic: displays.picture,
  Pictype: mediaKinds.picture,
  Left0: 10,
  Top0: 60,
  Width0: 30,
  Height0: 30,
}
const box = { Left0: 40, Top0: 20, Width0: 20, Height0: 7 }

test.each<[string, Parameters<typeof afterEach>, Partial<ElementForm>[]]>([
  [
    'a font that is tried leaves no trace, and the box has room for the one that is kept',
    [false, { Title: '秋天来了' }, [{ Fsize0: 60 }, { Fsize0: 5 }, { Fsize0: 8 }]],
    [{ Left0: 40, Width0: 58 }, box, { Left0: 40, Width0: 36, Height0: 10 }],
  ],
  [
    'so does the font of the effect face',
    [false, { Title: '秋天来了', Width1: 40 }, [{ Fsize1: 20 }, { Fsize1: 8 }]],
    [{ Width1: 68 }, { Width1: 40, Left1: 30, Height1: 14 }],
  ],
  [
    'a picture that shows its text for a moment keeps its box',
    [false, { ...picture, Title: long }, [{ Txtpic: displays.text }, { Txtpic: displays.picture }]],
    [{ Width0: 52.5 }, { Left0: 10, Top0: 60, Width0: 30, Height0: 30 }],
  ],
  [
    'a picture that was never uploaded becomes a text of the usual size',
    [false, { ...picture, Pictype: 0 }, [{ Txtpic: displays.text }, { Txtpic: displays.picture }]],
    [
      { Left0: 40, Top0: 60, Width0: 20, Height0: 7 },
      { Left0: 10, Height0: 30 },
    ],
  ],
  [
    'what the author has chosen meanwhile is kept',
    [false, { Title: '秋天来了' }, [{ Fsize0: 8 }, { Left0: 50 }, { Fsize0: 5 }]],
    [{ Left0: 40 }, { Left0: 50, Width0: 36 }, { Left0: 50, Width0: 36 }],
  ],
  ['the text of a stored element leaves its box alone', [false, { Title: '秋' }, [{ Title: long }]], [box]],
  [
    'an element that begins to be read gets a free place for its effect face, and gives it back',
    [false, { Title: '猫', Top0: 40, Fsize1: 8 }, [{ Static: uses.dynamic }, { Static: uses.static }], pageTypes.reading],
    [
      { Top1: 4, Top0: 40 },
      { Top1: 30, Top0: 40 },
    ],
  ],
  [
    'a new text stands clear of the others and has room, until it is moved; then it only grows',
    [true, {}, [{ Title: '秋天' }, { Title: long }, { Left0: 10, Top0: 90 }, { Title: long + long }]],
    [
      { Top0: 27, Width0: 20 },
      { Top0: 27, Width0: 52.5 },
      { Left0: 10, Top0: 90, Width0: 52.5 },
      { Top0: 90, Width0: 96 },
    ],
  ],
  [
    'a new star has its title, colour and corner, but only while it is one',
    [true, {}, [{ Static: uses.star }, { Static: uses.medal }, { Static: uses.static }]],
    [
      { Title: '★', Fcolor0: '#F2A900', Left0: 94, Width0: 6 },
      { Title: '奖', Left0: 0 },
      { Title: '', Fcolor0: '#000000', Left0: 40, Width0: 20 },
    ],
  ],
  ['a written title stays', [true, { Title: '好' }, [{ Static: uses.star }]], [{ Title: '好', Fcolor0: '#000000' }]],
])('%s', (_, steps, expected) => expect(afterEach(...steps)).toMatchObject(expected))
