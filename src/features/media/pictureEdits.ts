// The edits of pictures that are under way, for the viewer, where they begin, and the gallery, where their results join.
import { ImageEdits } from '@/tarn/media/edits/imageEdits'

export const pictureEdits = new ImageEdits()
