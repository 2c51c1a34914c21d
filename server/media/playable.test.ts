import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { run } from '../services/run'
import { probe } from './ffmpeg'
import { inspectFile } from './inspect'

const folder = mkdtempSync(join(tmpdir(), 'media-'))
afterAll(() => rmSync(folder, { recursive: true }))
afterEach(() => vi.unstubAllEnvs())

const tone = '-f lavfi -i sine=d=0.3:r=16000'
const film = `-f lavfi -i testsrc=s=128x72:d=0.3 ${tone}`
const hdr = '-pix_fmt yuv420p10le -color_trc arib-std-b67 -color_primaries bt2020 -colorspace bt2020nc'

async function record(name: string, options: string) {
  await run('ffmpeg', ['-y', ...options.split(' '), join(folder, name)])
  return join(folder, name)
}

test.each([
  ['phone.mov', `${film} -c:v libx265 ${hdr}`, 'mp4', { video: 'h264', audio: 'aac', pixelFormat: 'yuv420p', isHdr: false }],
  ['untagged.mp4', `${film} -c:v libx265 -pix_fmt yuv420p10le -color_trc smpte2084`, 'mp4', { video: 'h264', isHdr: false }],
  ['camera.mov', `${film} -pix_fmt yuv420p -c:a pcm_s16be`, 'mp4', { video: 'h264', audio: 'aac' }],
  ['chromium.webm', `${film} -c:v libx264 -pix_fmt yuv420p -c:a libopus -f matroska`, 'mp4', { video: 'h264', audio: 'aac' }],
  ['adpcm.wav', `${tone} -c:a adpcm_ms`, 'mp3', { audio: 'mp3' }],
  ['alac.m4a', `${tone} -c:a alac`, 'mp3', { audio: 'mp3' }],
  ['speex.ogg', `${tone} -c:a libspeex`, 'mp3', { audio: 'mp3' }],
])('%s is converted to what browsers play', async (name, options, extension, codecs) => {
  const file = await record(name, options)
  const info = await inspectFile(file)
  expect(info).toMatchObject({ extension })
  expect(await probe(file, info!.demuxer ?? 'mp3')).toMatchObject({ codecs, Width: info!.Width })
})

test('what browsers play stays as it is', async () => {
  const file = await record('plain.mp4', `${film} -pix_fmt yuv420p`)
  const before = readFileSync(file)
  expect(await inspectFile(file)).toMatchObject({ extension: 'mp4', Width: 128, Height: 72 })
  expect(readFileSync(file)).toEqual(before)
})

test.each(['', '-vn '])('a recording without a length gets one %s', async (streams) => {
  const file = await record('recording.webm', `${film} ${streams}-c:v libvpx -live 1`)
  const seconds = async () => (await probe(file, 'matroska')).Videolength
  expect(await seconds()).toBe(0)
  expect(await inspectFile(file)).toMatchObject({ extension: 'webm' })
  expect(await seconds()).toBeCloseTo(0.3, 1)
})

test.each([
  ['wav', 'pcm_s16le', 'adpcm_ms'],
  ['wav', 'pcm_s24le', 'adpcm_ms -ar 96000'],
  ['wav', 'pcm_f32le', 'pcm_f64le'],
  ['ogg', 'libvorbis', 'libspeex'],
  ['mp3', 'mp3', 'mp2 -f mp2'],
])('without ffmpeg, %s is accepted in %s and refused in %s', async (extension, good, bad) => {
  const [accepted, refused] = await Promise.all(
    [good, bad].map((codec) => record(`${codec}.${extension}`, `${tone} -c:a ${codec}`)),
  )
  vi.stubEnv('PATH', folder)
  expect(await inspectFile(accepted!)).toMatchObject({ extension })
  await expect(inspectFile(refused!)).rejects.toThrow('没有安装 ffmpeg')
})

test('a HEIC photo is refused under its name', async () => {
  writeFileSync(join(folder, 'photo'), '\0\0\0\x18ftypmif1\0\0\0\0mif1heic')
  await expect(inspectFile(join(folder, 'photo'))).rejects.toThrow('HEIC')
})
