// Records the help video, public/manual/video.mp4, from the built app with the test company. Needs ffmpeg. Run it again when
// the app looks different: npm run build && npx tsx scripts/helpVideo.ts
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serve } from '@hono/node-server'
import { type Locator, type Page, chromium } from '@playwright/test'
import { md5 } from 'js-md5'
import { createTestBooks, signIn } from '../service/sampleData'
import { clock, createServer } from '../service/server'
import { findBrowser } from './browser.mjs'

interface Scene {
  caption: string
  /** The element to highlight. It is tapped before the next scene. */
  highlighted?: (page: Page) => Locator
  /** Name of a page to open before the scene. */
  page?: string
  /** Digits to type on the app's number keys before the scene. */
  digits?: string
}
type Box = Awaited<ReturnType<Locator['boundingBox']>>
const button = (name: string) => (page: Page) => page.getByRole('button', { name, exact: true }).last()

const scenes: Scene[] = [
  { caption: '首页显示今天和本月的收支', page: 'index' },
  { caption: '记账从底部的加号开始', highlighted: button('快速记账') },
  { caption: '选择收入或支出', highlighted: button('收入记账') },
  {
    caption: '输入金额，点一下分类',
    digits: '1280',
    highlighted: (page) => page.getByRole('radio', { name: '销售收入' }),
  },
  { caption: '其余已经填好，点保存就记好了', highlighted: button('保存') },
  { caption: '账户余额随账单自动更新', page: 'payTypeManage' },
  { caption: '其他功能都在这里，按类别排好', page: 'moreFunctionManage' },
  { caption: '第一次使用？跟着这三步做', page: 'newPersonHelp' },
]
/** How long the video shows each slide. */
const seconds = 4

const folder = mkdtempSync(join(tmpdir(), 'video-'))
const server = createServer(createTestBooks(clock().today), { files: folder, dist: process.env.DIST })
const listening = serve({ fetch: server.fetch, hostname: '127.0.0.1', port: 0 })
const browser = await chromium.launch({ executablePath: findBrowser() })

const phone = await browser.newContext({
  viewport: { width: 390, height: 720 },
  deviceScaleFactor: 2,
  isMobile: true,
  hasTouch: true,
  locale: 'zh-CN',
  reducedMotion: 'reduce',
})
const app = await phone.newPage()
const origin = `http://127.0.0.1:${(listening.address() as AddressInfo).port}`
const { name: loginName, password } = signIn.administrator
const login = { action: 'Login', loginName, password: md5(password) }
const reply = await fetch(`${origin}/UserService.ashx`, { method: 'POST', body: new URLSearchParams(login) })
const { UserInfo } = (await reply.json()) as { UserInfo: object }
await app.addInitScript((user) => localStorage.setItem('UserInfo', JSON.stringify(user)), UserInfo)

const slide = await browser.newPage({ viewport: { width: 720, height: 1280 } })
async function draw(file: string, caption: string, shot: Buffer, ring?: Box) {
  const place = ring && `left:${ring.x}px;top:${ring.y}px;width:${ring.width}px;height:${ring.height}px`
  await slide.setContent(`
    <style>
      body { margin: 0; height: 1280px; background: #ff533d; font-family: 'Noto Sans CJK SC', sans-serif }
      h1 { display: grid; place-items: center; height: 190px; margin: 0 50px; color: #fff; font-size: 38px; text-align: center }
      div { position: relative; zoom: 1.44; width: 390px; height: 720px; margin: 0 auto; overflow: hidden; border-radius: 24px }
      img { width: 100% }
      i { position: absolute; border-radius: 18px; box-shadow: 0 0 0 3px #ff533d, 0 0 0 6px #fff }
    </style>
    <h1>${caption}</h1><div><img src="data:image/png;base64,${shot.toString('base64')}">${place ? `<i style="${place}"></i>` : ''}</div>`)
  await slide.screenshot({ path: file })
}

const slides: string[] = []
for (const { caption, highlighted, page, digits = '' } of scenes) {
  if (page) await app.goto(`${origin}/pages/${page}/${page}`)
  await app.waitForLoadState('networkidle')
  await app.waitForTimeout(500)
  for (const digit of digits) await button(digit)(app).click()
  const target = highlighted?.(app)
  const file = join(folder, `${slides.length}.png`)
  await draw(file, caption, await app.screenshot(), await target?.boundingBox())
  slides.push(file)
  await target?.click()
}
await browser.close()
listening.close()

// Each slide fades into the next one.
const fades = slides.slice(1).map((_, index) => {
  const from = index ? `[f${index}]` : '[0]'
  return `${from}[${index + 1}]xfade=duration=0.4:offset=${(index + 1) * (seconds - 0.4)}[f${index + 1}]`
})
const inputs = slides.flatMap((file) => ['-loop', '1', '-framerate', '15', '-t', String(seconds), '-i', file])
const picture = ['-filter_complex', fades.join(';'), '-map', `[f${fades.length}]`, '-pix_fmt', 'yuv420p']
const coding = ['-c:v', 'libx264', '-preset', 'veryslow', '-crf', '28', '-movflags', '+faststart']
const video = 'public/manual/video.mp4'
const { status } = spawnSync('ffmpeg', ['-v', 'error', '-y', ...inputs, ...picture, ...coding, video], {
  stdio: 'inherit',
})
rmSync(folder, { recursive: true })
if (status === 0) console.log(`${video}: ${Math.round(readFileSync(video).length / 1024)} KB`)
process.exit(status ?? 1)
