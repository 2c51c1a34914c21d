import { mkdir, readdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { refuse } from '../http/endpoint'
import { Missing, run } from './run'

/** Longest side of a page's picture in pixels: an A4 page at 300 dots an inch. */
const longestSide = 3508

const readable = (error: unknown): never => {
  if (error instanceof Missing) throw error
  return refuse('文件已损坏，无法读取！')
}

/** How many pages a PDF has, and the longest side of any page in the range, in points (1/72 inch). */
async function lookInto(pdf: string, from: number, to: number) {
  const told = (await run('pdfinfo', ['-f', String(from), '-l', String(to), pdf], 30).catch(readable)).toString()
  const sizes = [...told.matchAll(/^Page\s+(?:\d+\s+)?size:\s+([\d.]+) x ([\d.]+)/gm)].flatMap(([, w, h]) => [
    Number(w),
    Number(h),
  ])
  return { pages: Number(/^Pages:\s+(\d+)/m.exec(told)?.[1]), side: Math.max(...sizes, 1) }
}

/** Draws pages of a PDF into a folder; answers the pictures in their order. Pages past the end are left out. */
export async function drawPages(pdf: string, folder: string, from: number, to: number, dpi: number) {
  const { pages, side } = await lookInto(pdf, from, to)
  if (from > pages) return []
  const place = join(folder, `${from}-${to}`)
  await mkdir(place, { recursive: true })
  const resolution = Math.max(1, Math.floor(Math.min(dpi, (longestSide * 72) / side)))
  const range = ['-f', String(from), '-l', String(Math.min(to, pages))]
  await run('pdftoppm', ['-jpeg', '-r', String(resolution), ...range, pdf, join(place, 'page')], 600).catch(readable)
  // The numbers in the names have the same number of digits.
  return (await readdir(place)).toSorted().map((name) => join(place, name))
}

/** Neither macros nor anything outside of the presentation. */
const settings = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
<item oor:path="/org.openoffice.Office.Common/Security/Scripting">
<prop oor:name="DisableMacrosExecution" oor:op="fuse"><value>true</value></prop>
<prop oor:name="BlockUntrustedRefererLinks" oor:op="fuse"><value>true</value></prop>
<prop oor:name="DisableActiveContent" oor:op="fuse"><value>true</value></prop>
</item>
</oor:items>`

/** Turns a PPTX file, which moves into the folder, into a PDF there; answers its place. */
export async function presentationToPdf(file: string, folder: string) {
  const pptx = join(folder, 'slides.pptx')
  await rename(file, pptx)
  const profile = join(folder, 'profile')
  await mkdir(join(profile, 'user'), { recursive: true })
  await writeFile(join(profile, 'user', 'registrymodifications.xcu'), settings)
  const home = `-env:UserInstallation=${pathToFileURL(profile)}`
  // A named filter reads nothing else, whatever the file really is.
  const reader = '--infilter=Impress MS PowerPoint 2007 XML'
  await run(
    'libreoffice',
    [home, reader, '--headless', '--convert-to', 'pdf:impress_pdf_Export', '--outdir', folder, pptx],
    300,
  ).catch(readable)
  return join(folder, 'slides.pdf')
}
