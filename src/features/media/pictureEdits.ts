// The edits of pictures that are under way, for the viewer, where they begin, and the gallery, where their results join.
import { ImageEditRunner } from '@/tarn/media/edits/imageEditRunner'

export const imageEditRunner = new ImageEditRunner()
