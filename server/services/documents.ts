import { mkdir, readdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { refuse } from '../http/endpoint'
import { MissingProgram, run } from './run'

/** The longest side of a page's picture: that of an A4 page at 300 dpi. */
const maxSidePixels = 3508

const refuseAsDamaged = (error: unknown): never => {
  if (error instanceof MissingProgram) throw error
  return refuse('文件已损坏，无法读取！')
}

/** Returns a PDF's page count, and the longest side of any page in the range, in points (1/72 inch). */
async function pdfInfo(pdf: string, from: number, to: number) {
  const output = (await run('pdfinfo', ['-f', String(from), '-l', String(to), pdf], 30).catch(refuseAsDamaged)).toString()
  const sizes = [...output.matchAll(/^Page\s+(?:\d+\s+)?size:\s+([\d.]+) x ([\d.]+)/gm)].flatMap(([, w, h]) => [
    Number(w),
    Number(h),
  ])
  return { pages: Number(/^Pages:\s+(\d+)/m.exec(output)?.[1]), side: Math.max(...sizes, 1) }
}

/** Renders pages of a PDF into a folder and returns the pictures' paths in page order. Pages past the end are skipped. */
export async function renderPdfPages(pdf: string, folder: string, from: number, to: number, dpi: number) {
  const { pages, side } = await pdfInfo(pdf, from, to)
  if (from > pages) return []
  const outputFolder = join(folder, `${from}-${to}`)
  await mkdir(outputFolder, { recursive: true })
  const resolution = Math.max(1, Math.floor(Math.min(dpi, (maxSidePixels * 72) / side)))
  const range = ['-f', String(from), '-l', String(Math.min(to, pages))]
  await run('pdftoppm', ['-jpeg', '-r', String(resolution), ...range, pdf, join(outputFolder, 'page')], 600).catch(
    refuseAsDamaged,
  )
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
  // With a named filter, LibreOffice reads the file as PPTX or not at all.
  const filterOption = '--infilter=Impress MS PowerPoint 2007 XML'
  await run(
    'libreoffice',
    [profileOption, filterOption, '--headless', '--convert-to', 'pdf:impress_pdf_Export', '--outdir', folder, pptx],
    300,
  ).catch(refuseAsDamaged)
  return join(folder, 'slides.pdf')
}
