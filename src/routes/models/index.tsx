export { ModelsScreen as default } from '@/features/models/screen/ModelsScreen'
