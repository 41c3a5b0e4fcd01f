// Shows the camera's picture, and reads QR codes from it with a library. Few browsers can read codes themselves.
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { QrCodeCameraProps } from './qrCodeCamera'

export type { QrCodeCameraProps }

/**
 * Counted from the end of a scan, so scans never overlap. If a scan takes 50 ms, the next one
 * starts about 200 ms after it began.
 */
const SCAN_INTERVAL_MS = 150
/** Larger frames take longer to process, and don't make codes easier to read. */
const MAX_FRAME_SIDE = 800

export function QrCodeCamera({ torch, zoom, onCode, onFailure }: QrCodeCameraProps) {
  const video = useRef<HTMLVideoElement>(null)
  const [camera, setCamera] = useState<MediaStreamTrack>()
  // Effect events call the newest props, so the effect below can run once, and new callbacks don't
  // restart the camera.
  const onCodeFound = useEffectEvent((data: string) => onCode({ data }))
  const onCameraFailure = useEffectEvent(() => onFailure())

  useEffect(() => {
    let stopped = false
    let stream: MediaStream | undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    const start = async () => {
      const { default: readCode } = await import('jsqr')
      stream = await navigator.mediaDevices.getUserMedia({
        video: { facingMode: 'environment' },
        audio: false,
      })
      const view = video.current
      // The component may have unmounted while the user was asked for access. The cleanup then ran
      // before `stream` was set, so the camera must be stopped here, or it would stay on.
      if (stopped || !view) {
        stopStream(stream)
        return
      }
      view.srcObject = stream
      // Rendering again lets the second effect apply the torch and zoom that were set before the
      // camera was ready.
      setCamera(stream.getVideoTracks()[0])
      await view.play()
      const canvas = document.createElement('canvas')
      const context = canvas.getContext('2d', { willReadFrequently: true })
      const scan = () => {
        if (stopped || !context) return
        // Only shrinks: 1920 × 1080 becomes 800 × 450, while 640 × 480 stays as it is.
        const scale = Math.min(1, MAX_FRAME_SIDE / Math.max(view.videoWidth, view.videoHeight, 1))
        canvas.width = Math.round(view.videoWidth * scale)
        canvas.height = Math.round(view.videoHeight * scale)
        // Until the video has a size, the canvas is empty and `getImageData` would throw. The next
        // scan tries again.
        if (canvas.width > 0 && canvas.height > 0) {
          context.drawImage(view, 0, 0, canvas.width, canvas.height)
          const picture = context.getImageData(0, 0, canvas.width, canvas.height)
          const code = readCode(picture.data, picture.width, picture.height)
          // A code that stays in view is reported again by later scans.
          if (code?.data) onCodeFound(code.data)
        }
        timer = setTimeout(scan, SCAN_INTERVAL_MS)
      }
      scan()
    }
    // Also reached if the library can't be loaded or the video can't play.
    start().catch(() => {
      if (!stopped) onCameraFailure()
    })
    return () => {
      stopped = true
      clearTimeout(timer)
      stopStream(stream)
    }
  }, [])

  useEffect(() => {
    if (camera) applySettings(camera, torch, zoom)
  }, [camera, torch, zoom])

  return (
    <video
      ref={video}
      muted
      playsInline
      style={{ position: 'absolute', inset: 0, width: '100%', height: '100%', objectFit: 'cover' }}
    />
  )
}

// TypeScript's types lack the camera's `torch` and `zoom`.
interface CameraCapabilities extends MediaTrackCapabilities {
  torch?: boolean
  zoom?: { min: number; max: number }
}
interface CameraConstraints extends MediaTrackConstraintSet {
  torch?: boolean
  zoom?: number
}

function applySettings(camera: MediaStreamTrack, torch: boolean, zoom: number): void {
  const capabilities: CameraCapabilities = camera.getCapabilities?.() ?? {}
  // Settings that the camera doesn't report are left out. `zoom` is a fraction of the camera's
  // range: if that is 1 to 5, 0.25 becomes 1 + 0.25 × 4 = 2.
  const constraints: CameraConstraints = {
    ...(capabilities.torch && { torch }),
    ...(capabilities.zoom && {
      zoom: capabilities.zoom.min + zoom * (capabilities.zoom.max - capabilities.zoom.min),
    }),
  }
  camera.applyConstraints({ advanced: [constraints] }).catch(() => {})
}

function stopStream(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/** Resolves to false only if the user denies access. Without a camera, the scanner opens and shows an error. */
export function useRequestCameraAccess(): () => Promise<boolean> {
  return async () => {
    try {
      // Opened only to make the browser ask. `QrCodeCamera` requests its own stream.
      stopStream(await navigator.mediaDevices.getUserMedia({ video: true }))
      return true
    } catch (failure) {
      return !(failure instanceof DOMException && failure.name === 'NotAllowedError')
    }
  }
}
