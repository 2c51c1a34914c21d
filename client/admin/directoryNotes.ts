/*
 * Maps the numbers of directories to notes on how to fill them, with one shared text for voices
 * and one for sounds. A number without an entry gives undefined, which the type doesn't show.
 */
import { voiceFamilies } from '../../records/speech'
import { sysNodes } from '../../records/sys'

/**
 * `models` lands in the middle of a sentence, so pass a clause without a full stop.
 */
const service = (models: string) =>
  `在“字符”中填写：url 是服务地址（以 /v1 结尾），apiKey 是密钥，${models}。服务要求换取 token 时再填 tokenurl 和 secretKey。使用服务会消耗用户的额度。`
const voices = '每个音色一条：“标题”是显示的名称，“字符”是语音服务中的音色名。'
const sounds = '声音文件在“图片”页上传和管理。'

/** How to fill the directories whose use can't be guessed from their rows. */
export const directoryNotes: Record<number, string> = {
  [sysNodes.speechKeys]: service('speechModel 和 transcriptionModel 是合成和识别用的模型'),
  [sysNodes.drawingKeys]: service('generationModel 和 editModel 是绘画和参考图绘画用的模型'),
  [sysNodes.boardAdministrators]: '每位管理员一条：“标题”填姓名，“数值”填用户ID。',
  [voiceFamilies.basic]: voices,
  [voiceFamilies.styled]: voices,
  [voiceFamilies.emotional]: voices,
  [sysNodes.rightSounds]: sounds,
  [sysNodes.wrongSounds]: sounds,
  [sysNodes.turnSounds]: sounds,
  [sysNodes.rightClips]: sounds,
  [sysNodes.wrongClips]: sounds,
}
