import { rightRules, rightTypes } from '../../records/authorize'
import { favouriteRoot, lessonRoot } from '../../records/folders'
import { fontFaces } from '../../records/fonts'
import { pageTypes } from '../../records/item'
import { feeKinds, lessonTypes } from '../../records/lesson'
import { titled } from '../../records/record'
import { shareStatuses } from '../../records/share'
import { audioset, voiceFamilies } from '../../records/speech'
import { type Sys, sysNodes } from '../../records/sys'
import type { SeedRow } from './rows'

type Value = number | string | Partial<Sys>

interface Directory {
  ID?: number
  Title: string
  folders?: Directory[]
  /** by title */
  values?: Record<string, Value>
}

const serviceKeys = { apiKey: '', secretKey: '', tokenurl: '', token: '' }

/** A text to write, line by line. */
const copybook = (lines: string) => ({ Content: lines.replaceAll(' ', '\n') })

const directories: Directory[] = [
  {
    ID: lessonRoot,
    Title: '平台课程',
    folders: [
      {
        Title: '语文',
        folders: [
          { Title: '拼音' },
          { Title: '识字' },
          { Title: '写字' },
          { Title: '古诗' },
          { Title: '课文' },
          { Title: '绘本' },
        ],
      },
      { Title: '数学' },
      { Title: '英语' },
      { Title: '科学' },
    ],
  },
  { ID: favouriteRoot, Title: '平台收藏', folders: [{ Title: '常用课程' }] },
  {
    Title: '课程选项',
    folders: [
      {
        ID: sysNodes.lessonTypes,
        Title: '课程类型',
        values: titled(lessonTypes, {
          steps: '练习课',
          combined: '综合课',
          fillIn: '填空课',
          sorting: '排序课',
          relations: '关系课',
          writing: '写字课',
          pages: '阅读课',
        }),
      },
      {
        ID: sysNodes.pageTypes,
        Title: '页面类型',
        values: titled(pageTypes, {
          choice: '选择题',
          reading: '阅读页',
          free: '互动页',
          ordering: '排序题',
          relation: '关系题',
        }),
      },
      {
        ID: sysNodes.feeKinds,
        Title: '费用',
        values: titled(feeKinds, { free: '免费', public: '公开', charged: '收费', premium: '精品' }),
      },
      {
        ID: sysNodes.exerciseSteps,
        Title: '练习课环节',
        values: { 预习: 1, 学习: 2, 复习: 3, 测试: 4, 朗读: 5, 抄写: 6, 听写: 7, 总结: 8 },
      },
      { ID: sysNodes.fillInSteps, Title: '填空课环节', values: { 填空: 11, 总结: 13 } },
      { ID: sysNodes.sortingSteps, Title: '排序课环节', values: { 预习: 1, 排序: 14, 总结: 8 } },
      { ID: sysNodes.relationSteps, Title: '关系课环节', values: { 预习: 1, 关系: 15, 总结: 8 } },
      {
        ID: sysNodes.prices,
        Title: '价格（元）',
        values: {
          课程: { Vstring: 'lesson', Vinteger: 10 },
          场景: { Vstring: 'cartoon', Vinteger: 5 },
          音色复刻: { Vstring: 'timbre', Vinteger: 100 },
          音色维护一年: { Vstring: 'timbreyear', Vinteger: 50 },
        },
      },
    ],
  },
  {
    Title: '文字',
    folders: [
      {
        ID: sysNodes.fonts,
        Title: '字体',
        values: Object.fromEntries(
          Object.entries(fontFaces).map(([name, { grid }]) => [name, { Vstring: name, Vinteger: grid }]),
        ),
      },
      {
        ID: sysNodes.lineStyles,
        Title: '线型',
        values: { 无: 'none', 实线: 'solid', 虚线: 'dashed', 点线: 'dotted', 双线: 'double' },
      },
      {
        ID: sysNodes.copybooks,
        Title: '字帖',
        values: {
          山村咏怀: copybook('一去二三里 烟村四五家 亭台六七座 八九十枝花'),
          咏鹅: copybook('鹅鹅鹅 曲项向天歌 白毛浮绿水 红掌拨清波'),
          画: copybook('远看山有色 近听水无声 春去花还在 人来鸟不惊'),
          静夜思: copybook('床前明月光 疑是地上霜 举头望明月 低头思故乡'),
          春晓: copybook('春眠不觉晓 处处闻啼鸟 夜来风雨声 花落知多少'),
          悯农: copybook('锄禾日当午 汗滴禾下土 谁知盘中餐 粒粒皆辛苦'),
          登鹳雀楼: copybook('白日依山尽 黄河入海流 欲穷千里目 更上一层楼'),
          江雪: copybook('千山鸟飞绝 万径人踪灭 孤舟蓑笠翁 独钓寒江雪'),
          三字经: copybook('人之初 性本善 性相近 习相远 苟不教 性乃迁 教之道 贵以专'),
        },
      },
    ],
  },
  {
    Title: '音效',
    folders: [
      { ID: sysNodes.rightSounds, Title: '答对音效' },
      { ID: sysNodes.wrongSounds, Title: '答错音效' },
      { ID: sysNodes.turnSounds, Title: '翻页音效' },
      { ID: sysNodes.rightClips, Title: '答对语音' },
      { ID: sysNodes.wrongClips, Title: '答错语音' },
    ],
  },
  {
    Title: '语音',
    folders: [
      { ID: sysNodes.speechLanguages, Title: '语音识别语言', values: { 普通话: '1537' } },
      {
        ID: voiceFamilies.local,
        Title: '本机音色',
        values: {
          普通话女声: audioset.voicetype,
          普通话男声: 'cmn+m3',
          普通话童声: 'cmn+f5',
          粤语女声: 'yue+f2',
          粤语男声: 'yue+m3',
          英语女声: 'en-gb+f2',
          英语男声: 'en-gb+m3',
        },
      },
      // The voices of a speech service are entered here together with its key.
      { ID: voiceFamilies.basic, Title: '云端音色（基础）' },
      { ID: voiceFamilies.styled, Title: '云端音色（风格）' },
      { ID: voiceFamilies.emotional, Title: '云端音色（情感）' },
    ],
  },
  {
    Title: '图片与视频',
    folders: [
      {
        ID: sysNodes.pictureSizes,
        Title: '分辨率',
        values: {
          '1920 × 1080': '1920x1080',
          '1280 × 720': '1280x720',
          '1024 × 768': '1024x768',
          '800 × 600': '800x600',
          '640 × 360': '640x360',
        },
      },
      { ID: sysNodes.pictureFormats, Title: '图片格式', values: { JPG: 'jpg', PNG: 'png', WebP: 'webp', GIF: 'gif' } },
      { ID: sysNodes.videoFormats, Title: '视频格式', values: { MP4: 'mp4', WebM: 'webm' } },
      {
        ID: sysNodes.drawingSizes,
        Title: '智能绘画分辨率',
        values: { '方图 1024 × 1024': '1024x1024', '横图 1024 × 768': '1024x768', '竖图 768 × 1024': '768x1024' },
      },
      { ID: sysNodes.drawingHelp, Title: '智能绘画关键词参考', values: { url: '' } },
      {
        ID: sysNodes.drawingKeywords,
        Title: '智能绘画关键词',
        values: {
          识字插图: '儿童绘本插图 单个物体 线条简洁 色彩明快 白色背景',
          古诗意境: '中国水墨画 山水 留白 淡雅',
          故事场景: '儿童绘本场景 温暖光线 柔和色彩',
          可爱动物: '卡通动物 圆润 微笑 白色背景',
          课件背景: '浅色背景 四周花草 中间留白 清新',
        },
      },
    ],
  },
  {
    Title: '允许上传的文件',
    folders: [
      {
        ID: sysNodes.pictureFiles,
        Title: '图片',
        values: { PNG: 'png', JPG: 'jpg', JPEG: 'jpeg', GIF: 'gif', WebP: 'webp', BMP: 'bmp', SVG: 'svg' },
      },
      { ID: sysNodes.videoFiles, Title: '视频', values: { MP4: 'mp4', WebM: 'webm', MOV: 'mov' } },
      { ID: sysNodes.soundFiles, Title: '音频', values: { M4A: 'm4a', MP3: 'mp3', WAV: 'wav', OGG: 'ogg' } },
      { ID: sysNodes.packageFiles, Title: '文件包', values: { ZIP: 'zip' } },
      { ID: sysNodes.subtitleFiles, Title: '字幕', values: { VTT: 'vtt', SMI: 'smi', SSA: 'ssa', SRT: 'srt' } },
    ],
  },
  {
    Title: '共享与授权',
    folders: [
      {
        ID: sysNodes.shareStatuses,
        Title: '共享状态',
        values: titled(shareStatuses, { pending: '待处理', agreed: '已同意', refused: '已拒绝' }),
      },
      {
        ID: sysNodes.rightTypes,
        Title: '授权类型',
        values: titled(rightTypes, { read: '查看', change: '修改', remove: '删除' }),
      },
      { ID: sysNodes.rightRules, Title: '授权规则', values: titled(rightRules, { allow: '允许', forbid: '禁止' }) },
      // Each moderator is one value: his name as the title, his ID as the number.
      { ID: sysNodes.boardAdministrators, Title: '提问管理员' },
    ],
  },
  {
    Title: '服务密钥',
    folders: [
      {
        ID: sysNodes.speechKeys,
        Title: '语音服务',
        values: { ...serviceKeys, url: '', speechModel: '', transcriptionModel: '' },
      },
      { ID: sysNodes.readingKeys, Title: '文字识别服务', values: serviceKeys },
      {
        ID: sysNodes.drawingKeys,
        Title: '智能绘画服务',
        values: { ...serviceKeys, url: '', generationModel: '', editModel: '' },
      },
    ],
  },
]

/** Returns the columns that store a value. */
const columnsOf = (value: Value) =>
  typeof value === 'number' ? { Vinteger: value } : typeof value === 'string' ? { Vstring: value } : value

const rowOf = ({ folders = [], values = {}, ...row }: Directory): SeedRow => ({
  ...row,
  Dir: 1,
  children: [...folders.map(rowOf), ...Object.entries(values).map(([Title, value]) => ({ Title, ...columnsOf(value) }))],
})

/** The tree of the system table. */
export const syss = directories.map(rowOf)
