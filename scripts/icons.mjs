// Draws the app's icons and pictures from the icon set Lucide. Run `node scripts/icons.mjs` after changing the tables.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { chromium } from '@playwright/test'
import { findBrowser } from './browser.mjs'

const glyphs = JSON.parse(readFileSync('node_modules/@iconify-json/lucide/icons.json', 'utf8')).icons

/** Icons of the app's functions, by function code. Functions whose codes begin with the same two digits share a hue. */
const families = [
  {
    hue: 32,
    1001001: 'hand-coins',
    1001002: 'receipt-japanese-yen',
    1001003: 'banknote-arrow-down',
    1001004: 'banknote-arrow-up',
    1001005: 'layout-grid-plus',
    1001006: 'calendar-clock',
    1002001: 'wallet',
    1002002: 'scale',
    1002003: 'users-round',
    1002004: 'badge-percent',
    1002005: 'trash',
    1003001: 'book-down',
    1003002: 'book-up',
    1003003: 'user-round-pen',
    1003004: 'folder-symlink',
    1003005: 'folder-sync',
    1003006: 'folder-users',
    1003007: 'tags',
    1003008: 'coins',
  },
  {
    hue: 252,
    1101001: 'store',
    1101002: 'truck',
    1101003: 'undo-2',
    1101004: 'shopping-cart',
    1101005: 'redo-2',
    1101006: 'file-pen-line',
    1101007: 'clipboard-list',
    1102001: 'hand-heart',
    1102002: 'package',
    1102003: 'concierge-bell',
    1102004: 'blocks',
    1102005: 'arrow-left-right',
    1102006: 'bell-ring',
    1102007: 'barcode',
    1102008: 'scan-barcode',
    1102009: 'boxes',
    1103001: 'package-plus',
    1103002: 'package-minus',
    1103003: 'hand-truck',
    1103004: 'clipboard-check',
    1104002: 'folder-tree',
    1104003: 'warehouse',
    1104004: 'ruler',
    1104005: 'network',
    1104006: 'shapes',
    1105001: 'sliders-horizontal',
  },
  {
    hue: 300,
    1201001: 'handshake',
    1201002: 'signature',
    1201003: 'file-output',
    1201004: 'file-check',
    1201005: 'file-input',
  },
  {
    hue: 195,
    1301001: 'receipt-text',
    1301002: 'file-up',
    1301003: 'list-end',
    1301004: 'file-down',
    1301005: 'list-start',
    1302001: 'tag',
  },
  {
    hue: 155,
    1401001: 'contact',
    1401002: 'receipt-japanese-yen',
    1401003: 'hand-helping',
    1401004: 'piggy-bank',
    1401005: 'banknote',
    1402001: 'network',
    1403001: 'map-pin-check',
    1403002: 'user-round-check',
    1403003: 'list-checks',
    1403004: 'map-pinned',
  },
  { hue: 275, 1501001: 'folder-kanban', 1501002: 'target' },
  { hue: 72, 1601001: 'user-round-star', 1601002: 'trending-up', 1601003: 'chart-pie' },
  {
    hue: 225,
    1701000: 'chart-no-axes-combined',
    1701001: 'chart-candlestick',
    1701002: 'calendar-1',
    1701003: 'calendar-days',
    1701004: 'calendar-range',
    1702001: 'list',
    1703001: 'chart-column-increasing',
    1703002: 'chart-column-decreasing',
    1703003: 'chart-pie',
    1703004: 'wallet-cards',
    1703005: 'hourglass',
    1703006: 'timer',
    1703007: 'chart-line',
    1703008: 'chart-area',
    1704001: 'trophy',
    1704002: 'medal',
    1704003: 'award',
    1704004: 'badge-japanese-yen',
    1704005: 'package-plus',
    1704006: 'package-minus',
    1704007: 'truck',
    1704008: 'undo-2',
    1704009: 'shopping-cart',
    1704010: 'redo-2',
    1704011: 'folder-kanban',
    1704012: 'network',
  },
  {
    hue: 52,
    1801001: 'monitor',
    1801002: 'notebook-pen',
    1801003: 'bell',
    1801004: 'message-circle',
    1801005: 'text-cursor-input',
    1802001: 'folder-clock',
    1802002: 'folder-archive',
  },
  {
    hue: 265,
    grey: true,
    1901001: 'user-round-cog',
    1901002: 'shield-check',
    1901003: 'settings',
    1901004: 'pencil-ruler',
    1901005: 'list-todo',
    1901006: 'lock',
    1901007: 'panel-top',
    1901008: 'users',
  },
  { hue: 130, 2001001: 'circle-play' },
  {
    hue: 178,
    2101000: 'factory',
    2101001: 'clipboard-pen',
    2101002: 'send',
    2101003: 'layers',
    2101004: 'workflow',
    2101005: 'zap',
    2102001: 'package-open',
    2102002: 'package-x',
    2102003: 'hammer',
    2103001: 'calculator',
    2103002: 'clock',
  },
  {
    hue: 352,
    2201001: 'crown',
    2201002: 'scan-qr-code',
    2201003: 'id-card',
    2201004: 'gift',
    2202001: 'shopping-bag',
    2202002: 'credit-card',
    2202003: 'star',
    2202004: 'circle-plus',
    2202005: 'ticket-check',
    2202006: 'scroll-text',
    2203001: 'gem',
    2203002: 'medal',
    2203003: 'store',
    2203004: 'key-round',
  },
  { hue: 145, 2501001: 'stamp', 2501002: 'list-checks', 2602001: 'layout-template' },
  { hue: 265, grey: true, all: 'layout-grid' },
]

/** Icons for the templates of work reports and approval forms, used in turn. */
const templates =
  'calendar-check sun calendar-range briefcase plane car clock banknote graduation-cap megaphone users-round wrench file-text'

const glyph = (name, size, width = 1.8) => {
  if (!glyphs[name]) throw new Error(`There is no icon named ${name}.`)
  const offset = (96 - size) / 2
  const body = glyphs[name].body.replaceAll('stroke-width="2"', `stroke-width="${width}"`)
  return `<g transform="translate(${offset} ${offset}) scale(${size / 24})">${body}</g>`
}
const svg = (body, color = '#fff', box = '0 0 96 96') =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${box}" color="${color}">${body}</svg>`

// Lightness and chroma are the same for every hue, so that no group of icons stands out.
const solid = (name, hue, grey) =>
  svg(
    `<rect width="96" height="96" rx="28" fill="oklch(0.72 ${grey ? 0.035 : 0.14} ${hue})"/>${glyph(name, 54)}`,
  )
const tinted = (name, hue, grey) =>
  svg(
    `<rect width="96" height="96" rx="28" fill="oklch(0.955 ${grey ? 0.006 : 0.025} ${hue})"/>${glyph(name, 54)}`,
    `oklch(0.6 ${grey ? 0.035 : 0.14} ${hue})`,
  )
const line = (name, color) => svg(glyph(name, 84), color)
const round = (name, hue) =>
  svg(`<circle cx="48" cy="48" r="48" fill="oklch(0.7 0.13 ${hue})"/>${glyph(name, 56, 2)}`)

/** The SVG sources by their paths in public/static. */
const pictures = {}
for (const { hue, grey, ...functions } of families) {
  for (const [code, name] of Object.entries(functions)) {
    pictures[`home_icon/${code}`] = solid(name, hue, grey)
    pictures[`navbar/${code}`] = tinted(name, hue, grey)
  }
}
templates.split(' ').forEach((name, index) => {
  pictures[`navbar/hb_${index + 1}`] = tinted(name, (40 + index * 83) % 360)
})

Object.assign(pictures, {
  // The quick-add panel.
  'common/add_pc_saosao': line('scan-line', '#323233'),
  'common/bill_pop_sr': solid('book-down', 32),
  'common/bill_pop_zc': solid('book-up', 155),
  'home/home_mg_16': solid('layout-grid-plus', 252),
  'more/more_item3': tinted('hand-coins', 32),
  'common/bill_add_yf': tinted('receipt-japanese-yen', 155),
  'common/bill_add_sys': tinted('banknote-arrow-down', 32),
  'common/bill_add_fyf': tinted('banknote-arrow-up', 155),
  'erp/class_delete_layer': line('x', '#969799'),
  'common/adviser': round('headset', 32),
  // Fingerprint login and desktop sign-in.
  'common/fingerprint': line('fingerprint-pattern', '#ff533d'),
  'common/desktop_login': line('monitor-check', '#ff533d'),
  // The update dialog. The upper half of its picture overlaps the card.
  'common/update_kf': line('headset', '#ff2a46'),
  'common/update_chat': line('message-circle-more', '#07a35a'),
  'common/update_close': line('circle-x', '#fff'),
  'common/update_bg': svg(
    `<linearGradient id="sky" x2="0" y2="1"><stop stop-color="#ff8a5c"/><stop offset="1" stop-color="#ff2a46"/></linearGradient>
     <path d="M0 136V74a20 20 0 0 1 20-20h272a20 20 0 0 1 20 20v62Z" fill="url(#sky)"/>
     <g fill="#fff"><g opacity=".35"><circle cx="36" cy="128" r="26"/><circle cx="78" cy="136" r="22"/><circle cx="238" cy="136" r="24"/><circle cx="282" cy="126" r="28"/></g>
       <path d="M0 136c30-14 60-14 92-4s88 10 128 0 66-8 92 4v4H0Z"/>
       <circle cx="52" cy="82" r="2"/><circle cx="92" cy="70" r="1.5"/><circle cx="226" cy="76" r="2"/><circle cx="264" cy="88" r="1.5"/><circle cx="156" cy="66" r="46"/></g>
     <g transform="translate(108 18)" color="#ff2a46">${glyph('rocket', 56)}</g>`,
    '#fff',
    '0 0 312 340',
  ),
  'common/nodata': svg(
    `<ellipse cx="48" cy="80" rx="34" ry="5" fill="#ebedf0"/>
     <path d="M22 44 34 26h28l12 18v28a4 4 0 0 1-4 4H26a4 4 0 0 1-4-4Z" fill="#f2f3f5"/>
     <g fill="none" stroke="#c8c9cc" stroke-width="2.5" stroke-linecap="round" stroke-linejoin="round">
       <path d="M22 44 34 26h28l12 18v28a4 4 0 0 1-4 4H26a4 4 0 0 1-4-4Z"/>
       <path d="M22 44h15c0 6 5 10 11 10s11-4 11-10h15M48 18v-6M34 19l-3-5M62 19l3-5"/>
     </g>`,
  ),
})

/** The app icon: a ring with three columns of a chart in it. */
const appIcon = (corner) =>
  svg(
    `<rect width="96" height="96" rx="${corner}" fill="#ff533d"/>
     <circle cx="48" cy="48" r="27" fill="none" stroke="#fff" stroke-width="7"/>
     <path d="M38 56v-6M48 56V44M58 56V38" stroke="#fff" stroke-width="6" stroke-linecap="round"/>`,
  )

const browser = await chromium.launch({ executablePath: findBrowser() })
const page = await browser.newPage()
const draw = (source, size) =>
  page.evaluate(
    async ([source, size]) => {
      const [width, height = width] = [size].flat()
      const image = new Image(width, height)
      image.src = `data:image/svg+xml,${encodeURIComponent(source)}`
      await image.decode()
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      canvas.getContext('2d').drawImage(image, 0, 0, width, height)
      return canvas.toDataURL('image/png').split(',')[1]
    },
    [source, size],
  )
async function save(path, source, size) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, Buffer.from(await draw(source, size), 'base64'))
}

const sizes = { 'common/nodata': 288, 'common/fingerprint': 192, 'common/update_bg': [624, 680] }
for (const [path, source] of Object.entries(pictures))
  await save(`public/static/${path}.png`, source, sizes[path] ?? 96)
writeFileSync('public/icon.svg', appIcon(22))
for (const size of [192, 512]) await save(`public/icon-${size}.png`, appIcon(0), size)
await browser.close()
console.log(`${Object.keys(pictures).length} pictures created.`)
