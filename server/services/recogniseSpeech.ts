import { noSpeechRecognition } from '../../records/speech'
import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'
import { isSetUp, transcribe } from './outside'
import { speechModelFile } from './programs'
import { spendQuota } from './spendQuota'
import { workerProcess } from './workerProcess'

export interface SpeechJob {
  wav: Uint8Array
  language: string
  /** the paths of the model's two files */
  model: string
  tokens: string
}

const runModel = workerProcess<SpeechJob, string>(
  new URL('./speechWorker.ts', import.meta.url),
  300,
  '服务器的语音识别模型无法运行，请联系管理员！',
)

/** Returns the code of a speech language. Mandarin is stored as "1537"; every other is stored as its code, such as "en". */
function languageCode(devpid: string) {
  if (!devpid || devpid === '1537') return 'zh'
  return /^[a-z]{2,3}$/.test(devpid) ? devpid : refuse('不支持这种语音识别语言！')
}

/**
 * Returns what is said in a WAV recording, which may be nothing. The model in the folder `SPEECH_MODEL` hears it for free;
 * without one the outside service does, for one unit of the user's quota; without either it is refused.
 */
export async function recogniseSpeech(context: ServerContext, user: Pick<Caller, 'ID'>, wav: Uint8Array, devpid: string) {
  const language = languageCode(devpid)
  if (process.env.SPEECH_MODEL)
    return runModel({ wav, language, model: speechModelFile('model.int8.onnx'), tokens: speechModelFile('tokens.txt') })
  if (!isSetUp(context, 'transcription')) refuse(noSpeechRecognition)
  return spendQuota(context, user, 'Yysb', 1, () => transcribe(context, wav, language))
}
