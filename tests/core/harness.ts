import 'element-plus/dist/index.css'
import '../../client/look.css'
import '../../client/elementPlus.css'
import { ElDialog } from 'element-plus'
import { createApp, h, ref, withDirectives } from 'vue'
import { vDialogDrag } from '../../client/core/directives/dialogDrag'
import { vDialogResize } from '../../client/core/directives/dialogResize'
import { vLazy } from '../../client/core/directives/lazy'
// It makes the page known as open.
import '../../client/core/leftWork'

export { common } from '../../client/core/common'
export { getLeft, putLessons, putPart, sweepParts } from '../../client/core/leftStore'
export { saveFile } from '../../client/core/files/saveFile'
export { pickFiles } from '../../client/kit/pickFiles'
export { compressBase64To20KB } from '../../client/core/files/thumbnail'
export { getVideoFrame } from '../../client/core/files/videoFrame'

const mountPoint = () => document.body.appendChild(document.createElement('main'))

/** A dialog with a field, as the kit's dialogs are built. Resolves once it has slid in and can be measured. */
export async function mountDialog(resizable = false) {
  const open = ref(true)
  const behaviours = resizable ? [[vDialogDrag], [vDialogResize]] : [[vDialogDrag]]
  createApp({
    render: () =>
      h(
        ElDialog,
        {
          modelValue: open.value,
          title: '课程',
          width: 400,
          top: '50px',
          'onUpdate:modelValue': (isOpen: boolean) => (open.value = isOpen),
        },
        () => withDirectives(h('div', [h('input', { 'aria-label': '标题' })]), behaviours as never),
      ),
  }).mount(mountPoint())
  await new Promise(requestAnimationFrame)
  await Promise.allSettled(document.getAnimations().map(({ finished }) => finished))
}

const picture = (location: string) =>
  withDirectives(h('img', { style: 'display:block;width:320px;height:100vh' }), [[vLazy, location]])

/** A scrolling column of pictures, one a window high each. */
export function mountPictures(locations: string[]) {
  createApp({ render: () => h('div', { style: 'height:100vh;overflow:auto' }, locations.map(picture)) }).mount(mountPoint())
}
