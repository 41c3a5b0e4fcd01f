// A browser has its network running before the page; the throw-away socket would only fill its console.
export {}
