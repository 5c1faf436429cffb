/*
 * Draws the track's lines with WebGL2, from geometry that is built and uploaded when the renderer
 * is created. The program, vertex array and blending are also set then and stay in force, so
 * `draw` only updates uniforms and the viewport, clears and draws, and relies on nothing else
 * changing this context's state. Drawing has to stop before `dispose`, which frees the program,
 * buffer and vertex array.
 */
import { runnerCamera, virtualScreen } from './runner-camera';
import { FLOATS_PER_RECORD, ribbonRecords, trackPolylines } from './track-geometry';
import { FRAGMENT_SHADER, VERTEX_SHADER } from './track-shaders';

const LINE_WIDTH = 1.8;
/** The floats of each attribute, by location. */
const ATTRIBUTE_SIZES = [2, 2, 2, 1];

function linkProgram(gl: WebGL2RenderingContext): WebGLProgram {
  const program = gl.createProgram();
  for (const [type, source] of [
    [gl.VERTEX_SHADER, VERTEX_SHADER],
    [gl.FRAGMENT_SHADER, FRAGMENT_SHADER],
  ] as const) {
    const shader = gl.createShader(type);
    if (!shader) continue;
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
    // Only marked: it goes with the program.
    gl.deleteShader(shader);
  }
  gl.linkProgram(program);
  return program;
}

/** Uploads the track once. A frame then sets the camera and makes one draw call. */
export function createTrackRenderer(gl: WebGL2RenderingContext) {
  const program = linkProgram(gl);
  const records = ribbonRecords(trackPolylines());
  const vertexArray = gl.createVertexArray();
  const buffer = gl.createBuffer();
  gl.bindVertexArray(vertexArray);
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
  gl.bufferData(gl.ARRAY_BUFFER, records, gl.STATIC_DRAW);
  const bytes = records.BYTES_PER_ELEMENT;
  for (const [location, size] of ATTRIBUTE_SIZES.entries()) {
    gl.enableVertexAttribArray(location);
    // The attributes before the last hold two floats each, so location * 2 is the offset in
    // floats: `side`, at location 3, starts at float 6, or byte 24 of a 28-byte record.
    gl.vertexAttribPointer(location, size, gl.FLOAT, false, FLOATS_PER_RECORD * bytes, location * 2 * bytes);
  }
  gl.useProgram(program);
  gl.enable(gl.BLEND);
  // The fragment shader has already multiplied the colour by alpha, so the source factor is ONE;
  // SRC_ALPHA would apply alpha twice and darken the faded edges.
  gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA);

  const uniform = (name: string) => gl.getUniformLocation(program, name);
  const cameraUniforms = (['eye', 'forward', 'right', 'up'] as const).map((name) => ({
    name,
    location: uniform(name),
  }));
  const screenUniform = uniform('screen');
  const widthUniform = uniform('ribbonWidth');

  return {
    draw(lapFraction: number, seconds: number): void {
      const { width, height } = gl.canvas;
      // A canvas without area would make the aspect below 0, infinite or NaN.
      if (width === 0 || height === 0) return;
      const camera = runnerCamera(lapFraction, seconds);
      const screen = virtualScreen(width / height);
      for (const { name, location } of cameraUniforms) gl.uniform3fv(location, camera[name]);
      gl.uniform2f(screenUniform, screen.width, screen.height);
      gl.uniform1f(widthUniform, (LINE_WIDTH * height) / screen.height);
      gl.viewport(0, 0, width, height);
      gl.clear(gl.COLOR_BUFFER_BIT);
      gl.drawArrays(gl.TRIANGLES, 0, records.length / FLOATS_PER_RECORD);
    },
    dispose(): void {
      gl.deleteProgram(program);
      gl.deleteBuffer(buffer);
      gl.deleteVertexArray(vertexArray);
    },
  };
}
