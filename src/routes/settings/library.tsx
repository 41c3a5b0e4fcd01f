export { LibraryScreen as default } from '@/features/files/library/LibraryScreen'
