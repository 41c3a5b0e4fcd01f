export { ModelsLayout as default } from '@/features/models/screen/ModelsLayout'
