import { computed, proxyRefs, ref, shallowRef } from 'vue'
import { isDone, type ServerReply } from '../../records/record'
import { type Whiteboard, whiteboard } from '../../records/whiteboard'
import { uploadPicture } from '../core/api/pic'
import { deleteWhiteboards, getWhiteboardList, insertWhiteboard, updateWhiteboard } from '../core/api/whiteboard'
import { common } from '../core/common'
import type { Size } from '../ink/pictures'
import { useEdit } from '../kit/edit'
import type { Field } from '../kit/fields'
import { askBeforeDeleting, notifyResult } from '../kit/messages'
import { covers, defaultSize, firstSize } from './geometry'
import { reportUpload } from './reportUpload'
import { loaderOf, type Sheet, type SheetVersion } from './Sheet'

export const boardFields: Field<typeof whiteboard>[] = [
  { label: '白板标题', field: 'Title', max: 100 },
  { label: '顺序', field: 'Seq', as: 'digits', placeholder: '0' },
  { label: '说明', field: 'Content', as: 'long', max: 200 },
]

/** The user's saved boards, and the sheet that he draws on. Reloading the list never touches the sheet. */
export function useBoards(newSheet: () => Sheet, room: () => Size) {
  const pvData = shallowRef<Whiteboard[]>([])
  const Wbid = ref<number | null>(null)
  const current = computed(() => pvData.value.find(({ ID }) => ID === Wbid.value))
  /** It outlasts the closing of the whiteboard and the openings on other pictures. */
  const sheet = shallowRef(newSheet())

  async function getWhiteboard() {
    if (common.userID) pvData.value = await getWhiteboardList(common.userID)
  }

  function storedPicture(): SheetVersion {
    if (!current.value?.Picfilename) return { size: defaultSize }
    const { Picfilename, Picwidth, Picheight, Width0, Height0 } = current.value
    const load = loaderOf(Picfilename)
    if (Width0 && Height0) return { load, size: { width: Width0, height: Height0 } }
    return { load, size: Picwidth && Picheight ? firstSize({ width: Picwidth, height: Picheight }, room()) : defaultSize }
  }

  /** Opens a saved board on a new sheet, or with null an empty sheet. A pen area that the user has set stays for a saved one. */
  function selectWhiteboard(id: number | null) {
    const { size, board } = sheet.value
    Wbid.value = id
    sheet.value = newSheet()
    if (id !== null && !covers(board.value, size)) sheet.value.board.value = { ...board.value }
    sheet.value.setPicture(storedPicture())
    sheet.value.setStored()
  }

  /** Shows the picture that the open board has been given on the server. */
  async function reloadPicture() {
    await getWhiteboard()
    await sheet.value.replace(() => sheet.value.setPicture(storedPicture()))
    sheet.value.setStored()
  }

  const edit = useEdit<typeof whiteboard>({
    blank: whiteboard,
    fields: boardFields,
    missing: ({ Title }) => !Title.trim() && ['Title', '请输入标题！'],
    update: updateWhiteboard,
    async insert(body): Promise<ServerReply> {
      const reply = await insertWhiteboard(body)
      if (!isDone(reply)) return reply
      Wbid.value = reply.wbid!
      // The row serves until the list is reloaded, so that a save can follow at once.
      pvData.value = [...pvData.value, { ...edit.form, ID: reply.wbid, Picid: reply.picid } as Whiteboard]
      return reply
    },
  })

  /** Asks for the fields of a new board or of the open one, and returns whether they were saved. */
  async function editBoard(board?: Whiteboard) {
    if ((await edit.open(board)) !== 'yes') return false
    await getWhiteboard()
    return true
  }

  /** Stores the picture of a board, and the size on screen in which it comes back. */
  async function upload(file: File, { width, height }: Size, { ID, Picid } = current.value!) {
    if (!(await reportUpload(uploadPicture({ ids: [Picid], file })))) return false
    await updateWhiteboard({ width0: width, height0: height }, ID)
    return true
  }

  async function doDelete() {
    const { ID, Title } = current.value!
    if ((await askBeforeDeleting(`确认要删除白板 "${Title}" 吗？`)) !== 'yes') return
    if (!notifyResult(await deleteWhiteboards([ID]), '删除')) return
    selectWhiteboard(null)
    await getWhiteboard()
  }

  return proxyRefs({
    pvData,
    Wbid,
    current,
    sheet,
    edit,
    getWhiteboard,
    selectWhiteboard,
    reloadPicture,
    editBoard,
    upload,
    doDelete,
  })
}
export type Boards = ReturnType<typeof useBoards>
