; Systems of equations, and solutions in numbers.
(in-package :maxima)

; Polynomials tell where (x^2 - y^2) e^(-x^2 - y^2) has no slope.
(defun without-factors-of-e (equations unknowns)
  (mapcar (lambda (e) (if (parts-where 'is-power-of-e e) (without-powers-of-e (list '(mequal simp) ($factor (difference-of e)) 0) unknowns) e)) equations))
(defun solve-system (equations unknowns)
  (let* ((plain (without-factors-of-e equations unknowns)) (differences (mapcar 'difference-of plain)) (free (find-if (lambda (u) (freeof u (make-list-of equations))) unknowns)))
    (cond ((null equations) (refuse "always"))
          ((and free (cdr unknowns))
           (mapcar (lambda (values) (loop for u in unknowns collect (if (eq u free) (any-number (length unknowns)) (pop values))))
                   (let ((others (remove free unknowns))) (if (cdr others) (solve-system equations others) (solutions-of-single equations (car others))))))
          ((every (lambda (d) (is-polynomial-in unknowns d)) differences) (solve-polynomials plain unknowns (are-linear differences unknowns)))
          ((in-time (solutions-by-logarithms equations unknowns)))
          ((in-time (solutions-by-products equations unknowns)))
          ((in-time (solutions-of-factors equations unknowns)))
          (t (need "to_poly_solve")
             (let* ((solved (in-time (attempted '$to_poly_solve (make-list-of equations) (make-list-of unknowns))))
                    (found (mapcar (lambda (s) (without-imaginary-periods (values-of s unknowns))) (solutions-in solved)))
                    (good (verified-decimals equations unknowns (without-copies (remove nil found)))))
               (when (and good (has-angle-of unknowns equations)) (note "found"))
               (or (and good (with-missing-ones good equations unknowns 'solutions-of-factors 'eliminated))
                   (let ((others (in-time (eliminated equations unknowns)))) (and others (with-missing-ones others equations unknowns)))
                   (decimal-system equations unknowns) (refuse "unsolved")))))))
(defun solve-polynomials (equations unknowns are-lines)
  (let* ((solved (attempted '$solve (make-list-of equations) (make-list-of unknowns))) (has-numbers-alone (subsetp (variables-in (make-list-of equations)) unknowns))
         (found (all-values-of solved unknowns))
         (are-decimals (some (lambda (values) (some 'holds-double values)) found))
         ; Maxima misses some of them.
         (good (verified-decimals equations unknowns (if are-decimals (append (in-time (eliminated-by equations unknowns 1)) found) found))))
    (cond ((and good are-decimals) (note "decimals") (setq *has-decimals* t)
           (or (let ((*notes* nil)) (unless-refused (with-decimal-ones good equations unknowns))) good))
          (good (mapcar (lambda (values) (mapcar 'simplest values))
                        (if are-lines good (with-missing-ones good equations unknowns 'solutions-with-sizes (if has-numbers-alone 'eliminated 'solutions-of-factors)))))
          ((null solved) (refuse "unsolved"))
          ((and (null (cdr solved)) (or are-lines (lead-to-one equations unknowns))) (refuse "nosolution"))
          ; Maxima finds none where two curves as 2 x^2 + 3 x y - y^2 = 7 meet, nor often where the root of one equation stands in the other.
          ((and (or has-numbers-alone (some (lambda (e) (has-one-of unknowns e)) equations)) (short-enough (in-time (eliminated equations unknowns)))))
          (t (or (decimal-system equations unknowns) (refuse "unsolved"))))))

(defun all-values-of (solved unknowns) (and (is-list solved) (remove nil (mapcar (lambda (s) (values-of s unknowns)) (cdr solved)))))
; With |x| for the root of x^2, maxima finds points of a circle that it leaves out otherwise.
(defun solutions-with-sizes (equations unknowns)
  (verified-decimals equations unknowns (let (($domain '$real)) (all-values-of (attempted '$solve (make-list-of equations) (make-list-of unknowns)) unknowns))))

; x y = 0 and x z = y z = 1 lead to 0 = 1, as all polynomials do that have no zero in common, after Hilbert.
(defun lead-to-one (equations unknowns &aux (polynomials (make-list-of (mapcar (lambda (e) ($num (reduced (difference-of e)))) equations))))
  (when (subsetp (cdr (attempted '$showratvars polynomials)) unknowns) ; whole numbers beside them, and no sqrt(2)
    (need "grobner")
    (let ((rests (in-part-of-time (attempted '$poly_reduced_grobner polynomials (make-list-of unknowns))))) (and rests (eql 1 (cadr (resimplify rests)))))))

(defun has-angle-of (unknowns equations) (some (lambda (u) (has-angle (make-list-of equations) u)) unknowns))
(defun has-one-of (unknowns e) (= (count-if (lambda (u) (involves e u)) unknowns) 1))
(defun is-polynomial-in (unknowns e) (every (lambda (u) (is-polynomial-fraction e u)) unknowns))
(defun has-none-of (unknowns e) (notany (lambda (u) (involves e u)) unknowns))
; Formulas with letters, as for roots of a cubic, can be so long that nobody reads them.
(defun short-enough (solutions)
  (and (every (lambda (values) (every (lambda (v) (or (null (variables-in v)) (< (size-of v) longest-solution))) values)) solutions) solutions))

; Maxima often leaves some out without a word, mostly beside letters. Numbers in their place tell how many there are.
(defun with-missing-ones (solutions equations unknowns &rest ways)
  (let ((count (count-with-numbers solutions equations unknowns)))
    (dolist (way ways)
      (when (< (length solutions) count)
        (let ((others (short-enough (in-time (funcall way equations unknowns)))))
          (when (> (length others) (length solutions)) (setq solutions others)))))
    (when (< (length solutions) count) (note "found"))
    solutions))
(defun count-with-numbers (solutions equations unknowns)
  (let ((letters (set-difference (variables-in (make-list-of equations)) unknowns)) (*notes* nil) (*has-decimals* nil))
    (loop for letter in letters for number from 3 by 2
          do (setq equations (mapcar (lambda (e) (maxima-substitute number letter e)) equations)))
    (length (in-time (unless-refused (if letters (solve-system equations unknowns) (with-decimal-ones solutions equations unknowns)))))))
(defun with-decimal-ones (solutions equations unknowns)
  (let ((known (mapcar (lambda (values) (mapcar 'sure-real-at values)) solutions)))
    (append solutions
            (unless (or (constants-of (make-list-of (mapcar 'make-list-of solutions))) (has-angle-of unknowns equations))
              (remove-if (lambda (root) (some (lambda (values) (every (lambda (a b) (and b (is-near a b 1d-4 1))) root values)) known))
                         (decimal-system equations unknowns))))))

; Maxima names conditions of some of them, which numbers tell as well.
(defun solutions-in (solved)
  (cond ((is-list solved) (list solved)) ((is-call solved '$%union '%union '$%if '%if) (mapcan 'solutions-in (cdr solved)))))
; With x = 0 and any y, x = 0 and y = 0 says nothing new.
(defun without-copies (solutions &aux (kept nil))
  (flet ((says-all-of (a b)
           (every (lambda (p q) (or (alike1 p q) (and (index-of-constant p) (not (period-constants p)) (= (count p a) 1)))) a b)))
    (dolist (solution solutions (nreverse kept))
      (unless (some (lambda (other) (says-all-of other solution)) kept)
        (setq kept (cons solution (remove-if (lambda (other) (says-all-of solution other)) kept)))))))
(defun any-number (k) (intern (format nil "$%R~d" k) :maxima))

; A product is zero where one of its factors is: n = 2 n e^-p where n = 0, and where e^p = 2.
(defun solutions-of-factors (equations unknowns)
  (let* ((equation (find-if (lambda (e) (cdr (factors-of-zero e unknowns))) equations)) (is-complete t)
         (found (loop for factor in (and equation (factors-of-zero equation unknowns))
                      for outcome = (let ((others (substitute (list '(mequal simp) factor 0) equation equations)))
                                      (catch 'refused (list 'found (solve-system others unknowns))))
                      if (eq (car outcome) 'found) append (cadr outcome)
                      else unless (equal (car outcome) "nosolution") do (setq is-complete nil)))
         (good (verified equations unknowns (without-copies found))))
    (when (and good (not is-complete)) (note "found"))
    good))
(defun factors-of-zero (equation unknowns)
  (let ((product ($factor (difference-of equation))))
    (loop for factor in (factors-in product)
          when (and (some (lambda (u) (involves factor u)) unknowns)
                    (not (is-power-of-e factor))
                    (not (is-negative-power factor)))
            collect (if (and (is-call factor 'mexpt) (has-none-of unknowns (caddr factor))) (cadr factor) factor)))) ; (1 - x)^m

(defun are-linear (functions unknowns)
  (every (lambda (f) (every (lambda (u) (let ((slope ($diff f u))) (notany (lambda (other) (involves slope other)) unknowns))) unknowns)) functions))

; Maxima has half of the digits of real solutions, and none where those of its numbers cancel. One that comes back with each turn
; is no number.
(defun in-all-digits (equations unknowns values)
  (let ((start (and (some 'holds-double values) (null (period-constants (make-list-of values))) (mapcar 'sure-real-at values))))
    (or (and start (notany 'null start) (= (length equations) (length unknowns)) (newton (mapcar 'difference-of equations) unknowns start))
        (mapcar (lambda (value) (if (and (holds-double value) (not (has-letters value))) (clean-number ($float value)) value)) values))))
(defun verified-decimals (equations unknowns solutions)
  (remove-duplicates (verified equations unknowns (mapcar (lambda (values) (in-all-digits equations unknowns values)) solutions)) :test 'have-same-numbers))
; ln(2 + 10^-8) and ln(2 - 10^-8) are two.
(defun have-same-numbers (a b)
  (let* ((first (mapcar 'sure-number-at a)) (second (mapcar 'sure-number-at b)) (size (if (member nil first) 0 (reduce 'max (mapcar 'abs first))))
         (all (append a b)))
    (and (notany 'null first) (notany 'null second) (every (lambda (x y) (is-near x y 1d-7 (* 1d-9 size))) first second)
         (or (zerop size) (some 'holds-double all) (every (lambda (p q) (in-many-digits p q (points-of (make-list-of all)) (* 1d-60 size))) a b)))))

; Turns are whole numbers, and all other constants are any.
(defun with-constants-numbered (solutions)
  (mapcar (lambda (solution)
            (loop for constant in (remove-if (lambda (v) (or (get v 'head) (not (index-of-constant v)))) (cdr ($listofvars (make-list-of solution)))) for i from 1
                  for name = (intern (format nil "$%~a~d" (if (period-constants constant) "z" "r") i) :maxima)
                  do (setq solution (mapcar (lambda (value) (maxima-substitute name constant value)) solution)))
            solution)
          solutions))

(defun values-of (solution unknowns)
  (let ((values (mapcar (lambda (u) (let ((e (find u (cdr solution) :key 'cadr))) (and e (is-explicit e u) (caddr e)))) unknowns)))
    (and (notany 'null values) values)))

; One equation gives an unknown by the others, which then have one equation less. The first to be taken is one that
; gives it by a single value. An inverse of a sine or a cosine would be one of many.
(defun eliminated (equations unknowns) (or (eliminated-by equations unknowns 1) (eliminated-by equations unknowns 99)))
(defun eliminated-by (equations unknowns most)
  (dolist (equation equations)
    (dolist (unknown unknowns)
      (let ((solved (and (involves equation unknown) (not (has-angle equation unknown)) (attempted '$solve equation unknown))))
        (when (and solved (<= 1 (length (cdr solved)) most) (every (lambda (s) (is-explicit s unknown)) (cdr solved)) (cdr equations) (cdr unknowns))
          (let ((good (with-values-for unknown (mapcar 'caddr (cdr solved)) (remove equation equations) equations unknowns)))
            (when good (return-from eliminated-by good))))))))
; Of x y = 0 any y is one where x is 0.
(defun solutions-or-any-number (equations x)
  (let ((outcome (catch 'refused (list 'found (solve-single equations x)))))
    (cond ((eq (car outcome) 'found) (cadr outcome)) ((equal (car outcome) "always") (list (list (any-number 1)))) (t (apply 'refuse outcome)))))
(defun with-values-for (unknown values rest equations unknowns &optional for-positive)
  (let ((results nil) (others (remove unknown unknowns)))
    (dolist (value values)
      (attempt
        (catch 'refused
          (let ((smaller (mapcar (lambda (e) (maxima-substitute value unknown e)) rest)))
            (dolist (found (if (cdr others) (solve-system smaller others) (solutions-or-any-number smaller (car others))))
              (let ((own value))
                (loop for o in others for v in found do (setq own (maxima-substitute v o own)))
                (let ((short (simplest own)) (other (and for-positive (simplest (with-powers-of-factors own)))))
                  (when (and other (< (size-of other) (size-of short))) (setq short other))
                  (push (mapcar (lambda (u) (if (eq u unknown) short (nth (position u others) found))) unknowns) results))))))))
    (verified-decimals equations unknowns (nreverse results))))

; Logarithms make straight lines in n, m and ln(k) of r = k a^n b^m, as for the rates of reactions.
(defun solutions-by-logarithms (equations unknowns)
  (let* ((letters (mapcar (lambda (u) (letter-for (list u))) unknowns))
         (lines (mapcar (lambda (e) (line-by-logarithms ($expand (difference-of e)) unknowns letters)) equations))
         (exponents (remove-if (lambda (u) (has-none-of (list u) (make-list-of lines))) unknowns))
         (all (append exponents (loop for u in unknowns for l in letters unless (member u exponents) collect l)))
         (values (and exponents (cdr unknowns) (= (length equations) (length unknowns)) (notany 'null lines) (are-linear lines all)
                      ; 2^x = 4^y and 3^x = 9^y are one line.
                      (not (are-same 0 (determinant-of (mapcar (lambda (line) (mapcar (lambda (u) ($diff line u)) all)) lines)) :tolerance 1d-10))
                      (values-of (attempted '$linsolve (make-list-of lines) (make-list-of all)) all))))
    (when values
      (some (lambda (e) (with-values-for (car exponents) (list (car values)) (remove e equations) equations unknowns)) equations))))
(defun line-by-logarithms (e unknowns letters)
  (when (and (is-call e 'mplus) (null (cdddr e)))
    (labels ((logarithm (e)
               (cond ((and (is-rational e) (< (fraction-from e) 0)) (return-from line-by-logarithms nil))
                     ((has-none-of unknowns e) (difference (call-of '%log ($num e)) (call-of '%log ($denom e)))) ; c k may be positive where c is not
                     ((is-call e 'mtimes)
                      (let ((known (remove-if-not (lambda (factor) (has-none-of unknowns factor)) (cdr e))))
                        (apply 'plus (logarithm (product-of-all known)) (mapcar #'logarithm (set-difference (cdr e) known)))))
                     ((is-call e 'mexpt) (times (caddr e) (logarithm (cadr e))))
                     (t (or (nth (or (position e unknowns) (length letters)) letters) (call-of '%log e))))))
      ($expand (logarithm (times -1 (divided (cadr e) (caddr e))))))))

; Sides that are products of powers give each unknown as one: of p x^(r - 1) = q y^(r - 1), x is y (q/p)^(1/(r - 1)). The slopes of
; a product such as x^(1/2) y^(1/3) are such sides. Roots take more effort than other unknowns in a value, and these more than none.
(defun solutions-by-products (equations unknowns)
  (let ((given (and (cdr equations) (cdr unknowns) (loop for e in equations append (values-by-products e (remove e equations) unknowns)))))
    (when given
      (destructuring-bind (effort unknown value rest) (reduce (lambda (a b) (if (< (car b) (car a)) b a)) given)
        (declare (ignore effort))
        (with-values-for unknown (list value) rest equations unknowns t)))))
(defun values-by-products (equation rest unknowns)
  (let ((terms (terms-by-powers ($expand (with-powers-of-factors (difference-of equation))) unknowns)))
    (when (and (cdr terms) (null (cddr terms)))
      (let* ((powers (mapcar (lambda (u) (mapcar (lambda (term) (if (freeof u term) 0 (power-alone term u))) terms)) unknowns))
             (exponents (and (every 'keeps-zero powers) (mapcar (lambda (both) (difference (car both) (cadr both))) powers)))
             (ratio (times -1 (divided (car terms) (cadr terms))))
             (factor (and exponents ($factor (reduce (lambda (e u) (maxima-substitute 1 u e)) unknowns :initial-value ratio))))) ; 1/ln(x y) has none at 1
        (loop for u in unknowns for own in exponents unless (and (integerp own) (/= (abs own) 1))
              append (let* ((others (mapcar (lambda (v exponent) (if (eq u v) 0 (divided exponent (times -1 own)))) unknowns exponents))
                            (has-roots (notevery 'integerp others)) (count (count 0 others :test-not 'eql))
                            (value (apply 'times (raised factor (divided -1 own)) (mapcar 'raised unknowns others))))
                       ; Polynomials get no roots.
                       (unless (and has-roots (some (lambda (e) (and (involves e u) (is-polynomial-in unknowns (difference-of e)))) rest))
                         (list (list (+ count (if (integerp own) 0 20) (if has-roots 10 0)) u (if (= count 0) value (with-powers-of-factors value)) rest)))))))))
; Where both sides have x^(1/2) or more, x may be 0.
(defun keeps-zero (powers)
  (and (notany 'null powers) (or (member 0 powers) (some (lambda (power) (and (is-rational power) (< (fraction-from power) 0))) powers))))
; (a/x)^(1/2) is a^(1/2) x^(-1/2) for positive ones.
(defun with-powers-of-factors (e)
  (cond ((atom e) e)
        ((and (is-call e 'mexpt) (is-call (cadr e) 'mtimes))
         (apply 'times (mapcar (lambda (factor) (with-powers-of-factors (list '(mexpt) factor (caddr e)))) (cdadr e))))
        ((and (is-call e 'mexpt) (is-call (cadr e) 'mexpt) (not (evnump (caddr (cadr e))))) (raised (cadr (cadr e)) (times (caddr (cadr e)) (caddr e))))
        (t (resimplify (cons (car e) (mapcar 'with-powers-of-factors (cdr e)))))))

; Newton's steps from several starts.
(defun decimal-system (equations unknowns)
  (unless (or (set-difference (variables-in (make-list-of equations)) unknowns) (/= (length equations) (length unknowns)))
    (let ((found nil) (*seed* 99))
      (dotimes (try 100)
        (let ((root (newton (mapcar 'difference-of equations) unknowns
                            (mapcar (lambda (u) (declare (ignore u)) (* 10 (- (next-random) 0.5d0))) unknowns))))
          (when (and root (notany (lambda (other) (every 'is-near other root)) found)) (push root found))))
      (when found (need-all-solutions) (note "found") (setq *has-decimals* t))
      (with-angles-in-one-turn (sort found '< :key 'car) equations unknowns))))
; An angle that may turn once more in each equation is given once, as those of two arms that reach a point, unless conditions ask
; for other turns.
(defun with-angles-in-one-turn (solutions equations unknowns)
  (let ((may-turn (mapcar (lambda (u) (may-turn u equations)) unknowns)) (found nil))
    (flet ((in-one-turn (angle) (let ((rest (- angle (* 2 pi (fround angle (* 2 pi)))))) (if (< (abs rest) 1d-14) 0d0 rest))))
      (dolist (solution (stable-sort (copy-list solutions) '< :key (lambda (values) (reduce 'max (mapcar 'abs values))))) ; the most digits first
        (unless (some (lambda (other) (every (lambda (a b turns) (if turns (< (abs (in-one-turn (- a b))) 1d-7) (is-near a b))) solution other may-turn)) found)
          (push (mapcar (lambda (value turns) (if turns (in-one-turn value) value)) solution may-turn) found)))
      (loop for solution in (sort found '< :key 'car)
            collect (loop for value in solution for turns in may-turn for u in unknowns for i from 1
                          collect (if (and turns (some (lambda (fact) (involves fact u)) *assumptions*))
                                      (plus value (times 2 '$%pi (intern (format nil "$%Z~d" i) :maxima)))
                                      value))))))
(defun may-turn (unknown equations)
  (every (lambda (equation)
           (let ((difference (difference-of equation))) (are-same difference (maxima-substitute (plus unknown (times 2 '$%pi)) unknown difference))))
         equations))

(defun newton (functions unknowns start)
  (let ((at start) (units (mapcar (lambda (s) (if (< (abs s) 1d-200) 1d0 (abs s))) start)) (has-arrived nil))
    (catch 'lost
      (flet ((values-at (point)
               (at-values unknowns point (lambda () (mapcar (lambda (f) (or (real-at f) (throw 'lost nil))) functions)))))
        (loop with f = (values-at at) repeat 60 do
          (let* ((before at)
                 (columns (loop for k from 0 below (length at)
                                collect (let* ((h (* 1d-7 (max (nth k units) (abs (nth k at))))) (moved (copy-list at)))
                                          (incf (nth k moved) h)
                                          (mapcar (lambda (a b) (/ (- a b) h)) (values-at moved) f))))
                 (step (solve-numbers (columns-of columns) f)))
            (unless step (throw 'lost nil))
            ; A whole step may lead where sqrt(x) is no real number.
            (loop for part in '(1 0.5d0 0.2d0 0.05d0) for next = (mapcar (lambda (a s) (- a (* part s))) at step)
                  for there = (catch 'lost (values-at next)) when there do (setq at next f there) (return))
            (flet ((is-within (distance) (every (lambda (s a unit) (<= (abs s) (* distance (max unit (abs a))))) step at units)))
              (setq has-arrived (is-within 1d-6)) ; of x/y = 1 and x^2 - y^2 = 1 the steps lead ever further away
              (when (or (eq at before) (is-within 1d-14)) (return)))))
        (and has-arrived (setq at (closer-zero functions unknowns at units))
             (find-if (lambda (at) (at-values unknowns at (lambda () (every (lambda (f) (and (stays-real f) (<= (abs (or (real-at f) (throw 'lost nil))) (* 1d-8 (magnitude-of f))))) functions))))
                      (list (mapcar (lambda (a unit) (if (< (abs a) (* 1d-12 unit)) 0d0 a)) at units) at))))))) ; next to 0, x = k y compares lost digits

; Far out tanh(x) - 1 has lost its digits, and more of them lead on and on. So has sin(2 x)/cos(x) - 2 beside pi/2, where it has no
; value. Where curves touch, each step goes half of the way until half of the digits are lost, and a double one all of it. Others go on
; by parts: those of (1 - cos(x))/x^2 = 1/2 - x^2 lead to 0, where it has no value, either.
(defun closer-zero (functions unknowns at units &aux (functions (mapcar (lambda (f) (formula-at f unknowns at)) functions))
                                                    (derivatives (mapcar (lambda (f) (mapcar (lambda (u) ($diff f u)) unknowns)) functions)))
  (labels ((step-from (at)
             (at-values unknowns at
               (lambda ()
                 (let ((values (mapcar 'fraction-at functions)) (slopes (mapcar (lambda (row) (mapcar 'fraction-at row)) derivatives)))
                   (cond ((some (lambda (row) (member nil row)) (cons values slopes)) 'unknown)
                         ((every 'zerop values) values)
                         (t (solve-numbers slopes values)))))))
           (moved (at step times) (mapcar (lambda (a s) (float (- (rational a) (* times s)) 1d0)) at step))
           (is-within (distance step) (and (consp step) (every (lambda (s a unit) (<= (abs s) (* distance (max unit (abs a))))) step at units)))
           (arrived (at step)
             (if (is-within 1d-13 step) at
                 (let ((there (moved at step 2)))
                   (if (is-within 1d-13 (step-from there)) there
                       (loop repeat 99 while (consp step) do (setq at (moved at step 1) step (step-from at)) when (is-within 1d-13 step) return at)))))
           (is-gap (at) (at-values unknowns at (lambda () (some (lambda (f) (divides-by-nothing f 1d-12)) functions)))))
    (let* ((step (step-from at)) (there (if (eq step 'unknown) at (and (is-within 1d-4 step) (arrived at step))))) (and there (not (is-gap there)) there))))

; Where x is larger than y, max(x, y) is x.
(defun formula-at (f unknowns at) (at-values unknowns at (lambda () (loop for u in unknowns do (setq f (branch-at f u (get u 'point))) finally (return f)))))

(defun solve-numbers (rows right)
  (let* ((n (length rows)) (m (mapcar (lambda (row b) (append (copy-list row) (list b))) rows right)))
    (dotimes (i n)
      (let ((pivot (reduce (lambda (a b) (if (> (abs (nth i b)) (abs (nth i a))) b a)) (nthcdr i m))))
        (when (< (abs (nth i pivot)) 1d-300) (return-from solve-numbers nil))
        (setq m (append (subseq m 0 i) (list (mapcar (lambda (x) (/ x (nth i pivot))) pivot)) (remove pivot (nthcdr i m) :test 'eq)))
        (let ((top (nth i m)))
          (setq m (loop for row in m for k from 0
                        collect (if (= k i) row (let ((factor (nth i row))) (mapcar (lambda (a b) (- a (* factor b))) row top))))))))
    (mapcar (lambda (row) (car (last row))) m)))

(define |NSolve| (equations &optional unknowns)
  (need-letter unknowns)
  (setq *has-decimals* t)
  (let* ((all (equations-of equations)) (named (unknowns-of unknowns all)) (difference (difference-of (car all))))
    (if (or (cdr all) (cdr named) (are-real named) (not (is-polynomial-fraction difference (car named))) (cdr (variables-in difference)))
        (apply-head '|Solve| (list equations unknowns))
        (destructuring-bind (base size value) (with-highest-power (car all) (car named))
          (declare (ignore base))
          (let ((roots (loop for (factor exponent) in (factors-with (maxima-substitute value (car named) (car all)) size)
                             append (loop repeat exponent append (mapcar 'list (decimal-roots factor size value))))))
            (make-list-of (mapcar (lambda (root) (solution-of (car named) (car root))) (or (solutions-in-domains named roots all) (refuse "nosolution")))))))))

; FindRoot[f, {x, start}], or {x, from, to} for one between them.
(define |FindRoot| (equations &rest ranges)
  (when (and (is-list (car ranges)) (is-list (cadar ranges))) (setq ranges (cdar ranges)))
  (unless (every (lambda (range) (and (is-list range) (cddr range))) ranges) (refuse "arguments" '|FindRoot|))
  (setq *has-decimals* t)
  (let ((unknowns (mapcar (lambda (range) (letter (cadr range))) ranges)) (functions (mapcar 'difference-of (equations-of equations)))
        (ends (mapcar (lambda (range) (mapcar (lambda (end) (or (real-at end) (refuse "unsolved"))) (cddr range))) ranges)))
    (flet ((is-inside (value range)
             (or (null (cdr range)) (<= (reduce 'min range) value (reduce 'max range)) (some (lambda (end) (is-near value end)) range))))
      (dolist (share '(0 1 1/2 1/4 3/4 1/8 3/8 5/8 7/8) (refuse "unsolved"))
        (let ((root (newton functions unknowns (mapcar (lambda (range) (+ (car range) (* share (- (car (last range)) (car range))))) ends))))
          (when (and root (null (cdr root))) (setq root (list (sharpened (car root) (car functions) (car unknowns))))) ; (x - 1)^2 is flat at 1
          (when (and root (every #'is-inside root ends)) (return (make-list-of (mapcar 'solution-of unknowns root)))))))))
