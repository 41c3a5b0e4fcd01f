// Browsers start their networking before the page loads. Here, the warm-up socket would only log an error to the
// console.
export {}
