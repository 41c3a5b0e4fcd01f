// Writes a video that shows a QR code. The browser uses this file as its camera.
import { writeFileSync } from 'node:fs'
import { encode } from 'uqr'

const WIDTH = 640
const HEIGHT = 480
const FRAMES = 10
const WHITE_LUMA = 235
const BLACK_LUMA = 16

export function writeQrCodeVideo(text: string, file: string): void {
  const { data: code, size } = encode(text, { border: 4 })
  // Whole pixels per module keep the edges sharp. With a size of 33, the scale is 14, the square
  // is 462 pixels wide, `left` is 89 and `top` is 9.
  const scale = Math.floor(HEIGHT / size)
  const left = Math.floor((WIDTH - size * scale) / 2)
  const top = Math.floor((HEIGHT - size * scale) / 2)
  // 307,200 brightness bytes come first, then 153,600 colour bytes, which stay at the neutral 128.
  const pixels = Buffer.alloc((WIDTH * HEIGHT * 3) / 2, 128)
  pixels.fill(WHITE_LUMA, 0, WIDTH * HEIGHT)
  for (let y = 0; y < size * scale; y++) {
    for (let x = 0; x < size * scale; x++) {
      if (!code[Math.floor(y / scale)]?.[Math.floor(x / scale)]) continue
      pixels[(top + y) * WIDTH + left + x] = BLACK_LUMA
    }
  }
  const frame = Buffer.concat([Buffer.from('FRAME\n'), pixels])
  const header = Buffer.from(`YUV4MPEG2 W${WIDTH} H${HEIGHT} F10:1 Ip A1:1 C420jpeg\n`)
  // Ten equal frames at 10 per second last one second.
  writeFileSync(file, Buffer.concat([header, ...Array<Buffer>(FRAMES).fill(frame)]))
}
