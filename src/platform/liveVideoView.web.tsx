// Draws each frame on a canvas and then releases it. With an image element, the browser would keep all decoded frames
// in memory, which is hundreds of megabytes per minute.
import { useLayoutEffect, useRef } from 'react'
import type { LiveVideoSource, LiveVideoViewProps } from './liveVideoView'

export type { LiveVideoSource, LiveVideoViewProps }

export function LiveVideoView({ frames, label }: LiveVideoViewProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    let drawnUri: string | null = null
    let isDrawing = false
    let isUnmounted = false
    const draw = async () => {
      const uri = frames.snapshot()
      if (isDrawing || isUnmounted || !uri || uri === drawnUri) return
      isDrawing = true
      drawnUri = uri
      // If the new frame can't be decoded, the current one stays visible.
      const picture = await decodePicture(uri).catch(() => null)
      if (picture && !isUnmounted) paint(canvas.current, picture)
      picture?.close()
      isDrawing = false
      // Draw the newest frame that has arrived in the meantime. Any frames before it are skipped.
      void draw()
    }
    void draw()
    const stop = frames.subscribe(() => void draw())
    return () => {
      isUnmounted = true
      stop()
    }
  }, [frames])
  return <canvas ref={canvas} role="img" aria-label={label} style={FILL_STYLE} />
}

function paint(canvas: HTMLCanvasElement | null, picture: ImageBitmap): void {
  if (!canvas) return
  // Setting the size clears the canvas, even if the value stays the same.
  if (canvas.width !== picture.width) canvas.width = picture.width
  if (canvas.height !== picture.height) canvas.height = picture.height
  const context = canvas.getContext('2d')
  if (!context) return
  context.globalCompositeOperation = 'copy'
  context.drawImage(picture, 0, 0)
}

async function decodePicture(uri: string): Promise<ImageBitmap> {
  const start = uri.indexOf(',') + 1
  const text = atob(uri.slice(start))
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
  return createImageBitmap(new Blob([bytes], { type: uri.slice('data:'.length, uri.indexOf(';')) }))
}

const FILL_STYLE = { width: '100%', height: '100%', objectFit: 'contain' } as const
