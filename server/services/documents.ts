import { mkdir, readdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Refusal, refuse } from '../http/endpoint'
import { execute, queues, run } from './run'

/** The longest side of a page's picture: that of an A4 page at 300 dpi. */
const maxSidePixels = 3508

const refuseAsDamaged = (error: unknown): never => {
  if (error instanceof Refusal) throw error
  return refuse(String(error).includes('Incorrect password') ? '请先去掉这个文件的密码！' : '文件已损坏，无法读取！')
}

/**
 * Refuses pages that rely on the machine's Chinese font if it has none, because pdftoppm would draw empty boxes without a
 * warning. Where fontconfig can't be asked, a font is assumed.
 */
async function checkChineseFont(pdf: string, range: readonly string[]) {
  const installed = await run('fc-list', [':lang=zh', 'family']).catch(() => undefined)
  if (!installed || installed.length) return
  const fonts = await run('pdffonts', [...range, pdf], 60, queues.documents).catch(refuseAsDamaged)
  // The three columns of yes and no begin with "embedded".
  if (/ CID .* no +(yes|no) +(yes|no) /.test(fonts.toString()))
    refuse('这个文件没有内嵌字体，服务器也没有安装中文字体（fonts-noto-cjk），请联系管理员！')
}

/** Returns what pdfinfo says of a PDF and of a range of its pages. It takes a range past the end for a damaged file. */
const pdfInfo = async (pdf: string, ...range: string[]) =>
  (await run('pdfinfo', [...range, pdf], 30).catch(refuseAsDamaged)).toString()

export const countPdfPages = async (pdf: string) => Number(/^Pages:\s+(\d+)/m.exec(await pdfInfo(pdf))?.[1])

/** Returns the longest side of any page in a range, in points (1/72 inch). */
async function longestSide(pdf: string, range: readonly string[]) {
  const sizes = (await pdfInfo(pdf, ...range)).matchAll(/^Page\s+(?:\d+\s+)?size:\s+([\d.]+) x ([\d.]+)/gm)
  return Math.max(...[...sizes].flatMap(([, width, height]) => [Number(width), Number(height)]), 1)
}

/** A long document is rendered in parts, between which it waits its turn. */
const pagesAtOnce = 10

/** Renders pages that a PDF has into a folder and returns the pictures' paths in page order. */
export async function renderPdfPages(pdf: string, folder: string, from: number, last: number, dpi: number) {
  const rangeFrom = (first: number, end: number) => ['-f', String(first), '-l', String(end)]
  const side = await longestSide(pdf, rangeFrom(from, last))
  const outputFolder = join(folder, `${from}-${last}`)
  await mkdir(outputFolder, { recursive: true })
  const resolution = Math.max(1, Math.floor(Math.min(dpi, (maxSidePixels * 72) / side)))
  await checkChineseFont(pdf, rangeFrom(from, last))
  for (let first = from; first <= last; first += pagesAtOnce) {
    const range = rangeFrom(first, Math.min(first + pagesAtOnce - 1, last))
    const args = ['-jpeg', '-cropbox', '-r', String(resolution), ...range, pdf, join(outputFolder, 'page')]
    const { warnings } = await queues.documents(() => execute('pdftoppm', args, 600)).catch(refuseAsDamaged)
    // pdftoppm then leaves the text out, and still reports success.
    if (warnings.includes('Missing language pack')) refuse('服务器没有安装 poppler-data，无法显示这个文件的文字，请联系管理员！')
  }
  // The numbers in the names have the same number of digits.
  return (await readdir(outputFolder)).toSorted().map((name) => join(outputFolder, name))
}

/** These LibreOffice settings disable macros and links to anything outside the presentation. */
const safeSettings = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
<item oor:path="/org.openoffice.Office.Common/Security/Scripting">
<prop oor:name="DisableMacrosExecution" oor:op="fuse"><value>true</value></prop>
<prop oor:name="BlockUntrustedRefererLinks" oor:op="fuse"><value>true</value></prop>
<prop oor:name="DisableActiveContent" oor:op="fuse"><value>true</value></prop>
</item>
</oor:items>`

/** Moves a PPTX file into the folder, converts it to a PDF there, and returns the PDF's path. */
export async function presentationToPdf(file: string, folder: string) {
  const pptx = join(folder, 'slides.pptx')
  await rename(file, pptx)
  const profile = join(folder, 'profile')
  await mkdir(join(profile, 'user'), { recursive: true })
  await writeFile(join(profile, 'user', 'registrymodifications.xcu'), safeSettings)
  const profileOption = `-env:UserInstallation=${pathToFileURL(profile)}`
  // Teachers count hidden slides too, as their program does.
  const target = 'pdf:impress_pdf_Export:{"ExportHiddenSlides":{"type":"boolean","value":"true"}}'
  // With a named filter, LibreOffice reads the file as PPTX or not at all.
  const filterOption = '--infilter=Impress MS PowerPoint 2007 XML'
  await run(
    'libreoffice',
    [profileOption, filterOption, '--headless', '--convert-to', target, '--outdir', folder, pptx],
    300,
    queues.documents,
  ).catch(refuseAsDamaged)
  return join(folder, 'slides.pdf')
}
