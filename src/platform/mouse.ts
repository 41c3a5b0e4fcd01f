// Phones have none.
export function forgetPressesLeftByMouse(): void {}
