# melodies.py FOLDER SECONDS...: writes dictation-SECONDS.wav for each length, a tune of its own in place of a voice.
import array, math, sys, wave

RATE = 16000
notes = [array.array('h', (int(6000 * math.sin(math.pi * i / (RATE // 2)) * math.sin(2 * math.pi * 262 * 2 ** (step / 12) * i / RATE))
                           for i in range(RATE // 2))).tobytes() for step in (0, 2, 4, 7, 9, 12, 14)]
for seconds in map(int, sys.argv[2:]):
    with wave.open(f'{sys.argv[1]}/dictation-{seconds}.wav', 'wb') as sound:
        sound.setparams((1, 2, RATE, 0, 'NONE', ''))
        sound.writeframes(b''.join(notes[(beat * beat + beat * seconds) % len(notes)] for beat in range(2 * seconds)))
