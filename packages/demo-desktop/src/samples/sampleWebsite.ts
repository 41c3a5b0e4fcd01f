// The sample website, a page for visitors of the lighthouse.
export const sampleWebsiteHtml = `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <title>The lighthouse</title>
    <link rel="stylesheet" href="style.css" />
  </head>
  <body>
    <main>
      <h1>The lighthouse</h1>
      <p>Open to visitors from May to September, whenever the flag is up.</p>
      <button type="button" aria-pressed="false">Light the lamp</button>
      <p class="tide">Next high tide: <strong>14:15</strong></p>
    </main>
    <script>
      const lamp = document.querySelector('button')
      lamp.onclick = () => {
        const isLit = document.body.classList.toggle('lit')
        lamp.ariaPressed = isLit
        lamp.textContent = isLit ? 'The lamp is lit' : 'Light the lamp'
      }
    </script>
  </body>
</html>
`

/**
 * Belongs to the page above, which loads it as `style.css` from its own folder. The script there
 * toggles the class `lit` on the body, so that name has to stay the same in both. A class selector
 * outranks the plain `body` selector, so the brighter gradient wins while the lamp is lit. `fixed`
 * ties the gradient to the window instead of the length of the page.
 */
export const sampleWebsiteCss = `body {
  margin: 0;
  font: 18px/1.5 system-ui, sans-serif;
  color: #fff;
  background: linear-gradient(#26285a, #fa965c) fixed;
  transition: background 0.4s;
}
.lit {
  background: linear-gradient(#4a4da0, #ffd28c) fixed;
}
main {
  max-width: 32em;
  margin: auto;
  padding: 12vh 24px;
}
h1 {
  font-size: 2.4em;
  line-height: 1.1;
}
button {
  padding: 12px 22px;
  border: 0;
  border-radius: 99px;
  font: inherit;
  color: #26285a;
  background: #fff6c8;
}
.tide {
  margin-top: 3em;
  font-size: 0.9em;
}
`
