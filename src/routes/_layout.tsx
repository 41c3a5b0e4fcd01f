export { AppErrorPage as ErrorBoundary } from '@/features/root/AppErrorPage'
export { RootLayout as default } from '@/features/root/RootLayout'
