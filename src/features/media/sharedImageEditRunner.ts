// All edits of images that are in progress. The viewer starts them, and the gallery adds their results.
import { ImageEditRunner } from '@/tarn/media/edits/imageEditRunner'

export const imageEditRunner = new ImageEditRunner()
